import { rmSync } from 'node:fs'

/** Browsers and services still write while they end. `maxRetries` would not remove what is new. */
export const removeFolder = (folder: string) => {
  for (let retries = 0; ; retries++) {
    try {
      return rmSync(folder, { recursive: true, force: true })
    } catch (error) {
      if (retries === 100) throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 100)
    }
  }
}
