import type {
  MacPermissionStatus,
  PermissionStatus,
  PrivacyPane,
} from '../../../shared/records/permissions'

export type PermissionCard = { key: PrivacyPane; name: string; description: string }
export const PERMISSION_CARDS: readonly PermissionCard[] = [
  {
    key: 'accessibility',
    name: 'Accessibility',
    description:
      'Lets VelmoLink move the pointer, click and type in your other apps. Without it a run can see the screen but not touch it.',
  },
  {
    // The name that System Settings has for it by now.
    key: 'screen',
    name: 'Screen & System Audio Recording',
    description:
      'Lets VelmoLink screenshot the screen it is driving. Without it every run stops at its first capture.',
  },
]

/** How a permission stands. "unknown" is neither of the others: the system does not say. */
export const permissionState = (
  { accessibilityTrusted, screenRecordingStatus }: MacPermissionStatus,
  key: PrivacyPane,
): 'granted' | 'missing' | 'unknown' => {
  if (key === 'accessibility') {
    if (typeof accessibilityTrusted !== 'boolean') return 'unknown'
    return accessibilityTrusted ? 'granted' : 'missing'
  }
  if (!screenRecordingStatus || screenRecordingStatus === 'unknown') return 'unknown'
  return screenRecordingStatus === 'granted' ? 'granted' : 'missing'
}

/** The permissions of a Mac. Other systems have nothing to grant. */
export const macStatus = (status: PermissionStatus | null) =>
  status?.platform === 'darwin' ? status : null

export const missingPermissions = (status: PermissionStatus | null) => {
  const mac = macStatus(status)
  const missing = PERMISSION_CARDS.filter(
    ({ key }) => mac && permissionState(mac, key) === 'missing',
  )
  return missing.map(({ name }) => name)
}

/** macOS checks the permissions of the application that started this one. Null while none of them is missing. */
export const startedByOther = (status: MacPermissionStatus) =>
  missingPermissions(status).length > 0 ? status.startedBy || null : null

export const startedByText = (launcher: string, appName: string) =>
  `${launcher} started ${appName}, so macOS is checking ${launcher}'s permissions instead of ${appName}'s. Quit and reopen ${appName} to use its own.`

export const RESTART_HINT =
  "macOS only re-reads this grant when the app launches, so rechecking here can't see it. Switch it on in System Settings, then quit and reopen."

/** Whether macOS can still ask its own question. For the screen it asks once in each process. */
export const canPromptFor = (status: MacPermissionStatus, key: PrivacyPane) => {
  if (startedByOther(status)) return false
  if (key === 'accessibility') return true
  return permissionState(status, key) === 'missing' && !status.screenRecordingRequested
}
/** Whether the answer may be out of date: a process is told only once whether it may see the screen. */
export const needsRestartFor = (status: MacPermissionStatus, key: PrivacyPane) =>
  key === 'screen' &&
  !startedByOther(status) &&
  permissionState(status, key) === 'missing' &&
  !canPromptFor(status, key)
