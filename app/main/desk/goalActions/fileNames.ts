/**
 * This matches only where a run of such characters begins, since a goal may hold a whole pasted page. Digits behind the
 * dot are part of a number.
 */
const FILE_NAME_RE =
  /(?<![\p{L}\p{M}\p{N}_ ().-])[ ().-]*([\p{L}\p{N}_][\p{L}\p{M}\p{N}_ ().-]*\.(?!\d+\b)[a-z0-9]{1,8})\b/iu
const OPEN_ITEM_RE = /\b(?:file|folder|document|directory)\b/i

/** Where a page is: "my example.com account" reads as if it named a file. */
const SITE_RE = /\b(?:https?:\/\/|www\.)[\w.-]+|(?<![\w.-])[\w.-]+\.(?:com|org|net)\b/gi

/** A file name with the words before it, which may all belong to it. */
export const extractLikelyFileName = (text: string) => FILE_NAME_RE.exec(text)?.[1] ?? null

/** Whether a text tells of what is opened from a folder, and not from where applications are. */
export const namesFile = (text: string) =>
  OPEN_ITEM_RE.test(text) || extractLikelyFileName(text) !== null

export const withoutSites = (text: string) => text.replace(SITE_RE, '')
