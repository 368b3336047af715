import { ClipboardItem, clipboard } from 'electron'
import type { Clipboard } from '../desktop'

/** What clipboard histories, clouds and monitors look for. On Windows each is a number of 0. */
const MARKS =
  process.platform === 'darwin'
    ? { 'org.nspasteboard.ConcealedType': 'true' }
    : {
        ExcludeClipboardContentFromMonitorProcessing: '\0\0\0\0',
        CanIncludeInClipboardHistory: '\0\0\0\0',
        CanUploadToCloudClipboard: '\0\0\0\0',
      }

/** Many programs of Windows, such as its older dialogs, would put all lines into one. */
const withSystemLineEnds = (text: string) =>
  process.platform === 'win32' ? text.replace(/\r?\n/g, '\r\n') : text

const writeMarked = (text: string) => {
  const marks = Object.entries(MARKS).map(([format, content]) => [
    `electron application/osclipboard;format="${format}"`,
    new Blob([content]),
  ])
  return clipboard.write([new ClipboardItem({ 'text/plain': text, ...Object.fromEntries(marks) })])
}

export const electronClipboard: Clipboard = {
  readText: () => clipboard.readText(),
  // Gives back what the user had copied. Histories have it, unless it was a password that was kept out of them.
  writeText: (text) => (text ? writeMarked(text) : clipboard.writeText(text)),
  writeConcealedText: (text) => writeMarked(withSystemLineEnds(text)),
}
