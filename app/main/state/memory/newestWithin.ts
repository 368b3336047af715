/** As many of the last texts as fit the budget together. None of them is cut, and the very last one always stays. */
export const newestWithin = (characters: number, texts: string[]) => {
  let room = characters
  const lastOmitted = texts.findLastIndex((text) => {
    room -= text.length
    return room < 0
  })
  return texts.slice(Math.min(lastOmitted + 1, texts.length - 1))
}
