/** The text of a file that its user may have written with the PowerShell of Windows, which saves in UTF-16. */
export const decodeText = (bytes: Buffer) => {
  const isUtf16 = bytes[0] === 0xff && bytes[1] === 0xfe
  return bytes.toString(isUtf16 ? 'utf16le' : 'utf8')
}
