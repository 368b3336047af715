/**
 * Where the sentence goes on without a blank, as in Chinese, Japanese, Korean and Thai: "https://a.exampleを開く". Pages
 * have such letters in their names, too, as "JR東日本" has, but hardly those that only join words.
 */
const BEHIND_HOST = String.raw`(?=[\u0E00-\u0E7F\u3040-\u30FF\u3400-\u9FFF\uAC00-\uD7AF])(?<=//[\w.:-]+)`
const JOINING = String.raw`(?<=[A-Za-z\d])(?:[\u3040-\u309F]|(?:에서|으로|[은는이가을를에의로])(?![\uAC00-\uD7AF]))`
const GOES_ON = `${BEHIND_HOST}|${JOINING}`
const ADDRESS_PART = String.raw`\([^\s()&]*\)|(?!${GOES_ON})[^\s()&—。，、；：！？）」』】》]|&amp;`

/** An address in an escaped text, without the punctuation of the sentence around it. */
export const ADDRESS = new RegExp(
  String.raw`(https?:\/\/(?:${ADDRESS_PART})+(?<![.,;:!?*،؛؟…“”’»]))`,
)
