type Target = {
  /** What the lists of System Settings call the program. */
  settingsName: string
  bundlePath: string
}

/** How a user of macOS grants the permissions by hand, one sentence a step. */
export const permissionHints = ({
  settingsName,
  bundlePath,
  userDataPath,
}: Target & { userDataPath: string }) => [
  ...grantSteps({ settingsName, bundlePath }),
  'Quit VelmoLink and reopen it.',
  `Settings and data: ${userDataPath}`,
]

/** How they do so for a source checkout, which runs in Electron's own application. */
export const checkoutHints = (target: Target) => [
  `The permissions are those of "${target.settingsName}", which runs this source checkout, and not of VelmoLink or your terminal.`,
  ...grantSteps(target),
  'Quit VelmoLink and reopen it with "npm start".',
  `Allow "${target.settingsName}" to control "System Events", in the question or under Automation, and deny what is asked in the name of your terminal.`,
  'A packaged VelmoLink needs permissions of its own.',
]

const grantSteps = ({ settingsName, bundlePath }: Target) => [
  `Enable "${settingsName}" under Accessibility, then under Screen & System Audio Recording.`,
  `Not in the list? Click +, press Shift-Cmd-G, and paste: ${bundlePath}`,
]
