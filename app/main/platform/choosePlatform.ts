import type { Platform } from './platform'

/** Electron on Windows and macOS; on Linux the program's own shell, since no Electron is installed there. */
export const choosePlatform = async (): Promise<Platform> => {
  if (process.platform === 'linux') {
    const { createLinuxPlatform } = await import('./linux/linuxPlatform')
    return createLinuxPlatform()
  }
  const { platform } = await import('./electron/electronPlatform')
  return platform
}
