/** Drags back and forth with Control held, and says when the button is down. Only a kill ends it. */
import { createLinuxPlatform } from '../../main/platform/linux/linuxPlatform'
import { startHands } from '../desktop/startHands'

const { input, posted } = await startHands(createLinuxPlatform())
const drag = async (): Promise<void> => {
  const path = [100, 500, 100].map((x) => ({ x, y: 100 }))
  await input.runActions([{ type: 'dragPath', path, modifiers: ['control'] }], {
    postActionWait: false,
  })
  return drag()
}
const tellOnceDown = setInterval(() => {
  // The first two events are the move to the start, and Control.
  if (posted.length < 3) return
  console.log('down')
  clearInterval(tellOnceDown)
}, 1)
await drag()
