import { spawn } from 'node:child_process'

/** Some desktops run the chosen program in the foreground, so one that still runs has opened. */
const OPENED_MS = 3000

/** Hands an address to the program that the desktop opens it with. */
export const openExternal = (address: string) =>
  new Promise<void>((resolve, reject) => {
    const opener = spawn('xdg-open', [address], { detached: true, stdio: 'ignore' })
    const failed = () => reject(new Error('No program opened the address'))
    opener.on('error', failed)
    opener.on('exit', (code) => (code === 0 ? resolve() : failed()))
    setTimeout(resolve, OPENED_MS).unref()
    opener.unref()
  })
