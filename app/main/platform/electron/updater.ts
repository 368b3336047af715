import type { Updater } from '../platform'

/** The updater's own checks stay on: the digest, the publisher's signature, and that the version is a newer one. */
export const loadUpdater = async (): Promise<Updater> => {
  const { default: updater } = await import('electron-updater')
  // The parts that such an installer loads would come without a signature.
  updater.autoUpdater.disableWebInstaller = true
  return updater.autoUpdater
}
