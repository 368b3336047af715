import { release } from 'node:os'
import type { Display } from '../../platform/desktop'
import type { Application } from '../../platform/platform'
import type { Settings } from '../settings/settings'
import { readVelmoChannel } from '../settings/velmoChannel'
import { thisProcess } from './launchOrigin'

type ShownDisplay = Pick<Display, 'id' | 'bounds' | 'scaleFactor'>
export type SnapshotSources = {
  app: Pick<Application, 'isPackaged' | 'getAppPath' | 'getVersion' | 'getLocale' | 'getPath'>
  settings: Pick<Settings, 'getNonSecret'>
  screen?: { getAllDisplays(): ShownDisplay[]; getPrimaryDisplay(): Pick<Display, 'id'> }
}

/** The build, the machine and the settings of this launch, without any e-mail address, key or server's address. */
export const startupSnapshot = ({ app, settings, screen }: SnapshotSources) => {
  const { electron = null, chrome = null, node } = process.versions
  const { provider, model, useComputerUse, autonomousMode, computerUseModel, darkMode } =
    settings.getNonSecret()
  return {
    version: app.getVersion(),
    channel: app.isPackaged ? (readVelmoChannel(app) ?? null) : 'dev',
    packaged: app.isPackaged,
    platform: process.platform,
    osVersion: release(),
    arch: process.arch,
    electron,
    chrome,
    node,
    locale: app.getLocale(),
    userData: app.getPath('userData'),
    startedBy: thisProcess(),
    displays: screen ? describeDisplays(screen) : null,
    settings: { provider, model, useComputerUse, autonomousMode, computerUseModel, darkMode },
  }
}
export type StartupSnapshot = ReturnType<typeof startupSnapshot>

const describeDisplays = (screen: NonNullable<SnapshotSources['screen']>) => {
  const primary = screen.getPrimaryDisplay().id
  return screen.getAllDisplays().map(({ id, bounds, scaleFactor }) => ({
    width: bounds.width,
    height: bounds.height,
    x: bounds.x,
    y: bounds.y,
    scale: scaleFactor,
    primary: id === primary,
  }))
}
