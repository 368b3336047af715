import type { Platform } from './platform'

/** Electron on Windows and macOS. On Linux, where none is installed, our own stand-in for it. */
export const choosePlatform = async (): Promise<Platform> => {
  if (process.platform === 'linux') {
    const { createLinuxPlatform } = await import('./linux/linuxPlatform')
    return createLinuxPlatform()
  }
  const { platform } = await import('./electron/electronPlatform')
  return platform
}
