import { once } from 'node:events'
import { createServer } from 'node:net'

/** For a program that cannot say which one it has taken. */
export const freePort = async () => {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as { port: number }
  server.close()
  return port
}
