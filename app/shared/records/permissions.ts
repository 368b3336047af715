/** What the user has granted. Other systems than macOS ask for nothing. */
export type PermissionStatus =
  { ok: true; platform: Exclude<NodeJS.Platform, 'darwin'> } | MacPermissionStatus

export type MacPermissionStatus = {
  ok: true
  platform: 'darwin'
  /** Null when the system does not say, as for the screen. */
  accessibilityTrusted: boolean | null
  /** Such as "granted". What the user changes shows only after a restart. */
  screenRecordingStatus: string | null
  /** The system asks only once for as long as the program runs. */
  screenRecordingRequested: boolean
  /** The application whose permissions the system checks instead, because it started this one. */
  startedBy: string | null
  isPackaged: boolean
  /** The lists of System Settings know the program by this name. */
  settingsName: string
  bundlePath: string
  executablePath: string
  userDataPath: string
  /** What the user can do, in sentences. */
  hintSteps: string[]
}

export type PermissionAnswer = { ok: true; platform: NodeJS.Platform; granted: boolean }

/** A list in System Settings. */
export type PrivacyPane = 'accessibility' | 'screen'
