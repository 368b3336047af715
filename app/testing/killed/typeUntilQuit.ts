/** Types a text, says so, and goes on until it is told to quit. */
import { createLinuxPlatform } from '../../main/platform/linux/linuxPlatform'
import { startHands } from '../desktop/startHands'

const { input } = await startHands(createLinuxPlatform())
await input.runActions([{ type: 'typeText', text: 'by the agent' }], { postActionWait: false })
console.log('typed')
