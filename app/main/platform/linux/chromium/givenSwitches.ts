const PORT = '--remote-debugging-port'

/** Those of Chromium's switches that can be given to the program. Others would take away what protects its pages. */
const ALLOWED = [
  // For its tests.
  PORT,
  // For a graphics driver that leaves the window empty.
  '--disable-gpu',
  '--force-device-scale-factor',
]

export const givenSwitches = (programArguments: string[]) =>
  programArguments.filter((argument) => ALLOWED.includes(argument.replace(/=.*/, '')))

/** The same without the port, which only one browser can have. */
export const sharedSwitches = (switches: string[]) =>
  switches.filter((name) => !name.startsWith(PORT))
