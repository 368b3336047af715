import { ClipboardItem, clipboard as electronClipboard } from 'electron'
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

export const clipboard: Clipboard = {
  readText: () => electronClipboard.readText(),
  writeText: (text) => electronClipboard.writeText(text),
  writeConcealedText: (text) => {
    const marks = Object.entries(MARKS).map(([format, content]) => [
      `electron application/osclipboard;format="${format}"`,
      new Blob([content]),
    ])
    const item = { 'text/plain': text, ...Object.fromEntries(marks) }
    return electronClipboard.write([new ClipboardItem(item)])
  },
}
