/** Hands out what the user had copied until something else is copied, even after the program itself has ended. */
import { json } from 'node:stream/consumers'
import { type Offered, offer } from './offer'

const copied = (await json(process.stdin)) as Record<string, string>
const offered: Offered = Object.fromEntries(
  Object.entries(copied).map(([kind, content]) => [kind, Buffer.from(content, 'base64')]),
)
const { ended } = await offer(offered, ['CLIPBOARD'])
const stay = setInterval(() => {}, 1 << 30)
process.stdout.write('ready')
await ended
clearInterval(stay)
