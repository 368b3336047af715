/** Puts a text on the clipboard with the operation that is named, and says so. Only a kill ends it. */
import { clipboard } from '../../main/platform/linux/clipboard/clipboard'

const write = process.argv[2] as 'writeText' | 'writeConcealedText'
await clipboard[write]('from a killed program')
console.log('written')
setInterval(() => {}, 1000)
