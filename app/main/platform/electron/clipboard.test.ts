import { afterEach, expect, test, vi } from 'vitest'
import { electronClipboard } from './clipboard'

const { write } = vi.hoisted(() => ({ write: vi.fn() }))
vi.mock('electron', () => ({
  clipboard: { write },
  ClipboardItem: function ClipboardItem(content: object) {
    return { content }
  },
}))
afterEach(() => void vi.unstubAllGlobals())

test.each([
  { platform: 'win32', pasted: 'Dear Ann,\r\n\r\nthank you\r\n' },
  { platform: 'darwin', pasted: 'Dear Ann,\n\nthank you\r\n' },
])('what the agent types on $platform has the line ends of its programs', async (row) => {
  vi.stubGlobal('process', Object.create(process, { platform: { value: row.platform } }))
  await electronClipboard.writeConcealedText('Dear Ann,\n\nthank you\r\n')
  const content = expect.objectContaining({ 'text/plain': row.pasted })
  expect(write).toHaveBeenLastCalledWith([{ content }])
})

test('a password that the user had copied comes back without getting into histories', async () => {
  await electronClipboard.writeText('hunter2')
  const mark = 'electron application/osclipboard;format="CanIncludeInClipboardHistory"'
  const content = expect.objectContaining({ 'text/plain': 'hunter2', [mark]: expect.any(Blob) })
  expect(write).toHaveBeenLastCalledWith([{ content }])
})
