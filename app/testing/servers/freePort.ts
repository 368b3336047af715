import { randomInt } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:net'

/** The system lends those from here on to whatever connects to something, at any moment. */
const FIRST_LENT = 32_768

/** For a program that cannot say which one it has taken. */
export const freePort = async (): Promise<number> => {
  const port = randomInt(20_000, FIRST_LENT)
  const server = createServer().listen(port, '127.0.0.1')
  try {
    await once(server, 'listening')
  } catch {
    return freePort()
  }
  server.close()
  return port
}
