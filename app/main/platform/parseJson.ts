/** Some editors and servers put a byte order mark first, which is no JSON. */
export const parseJson = (text: string) => JSON.parse(text.replace(/^\uFEFF/, ''))
