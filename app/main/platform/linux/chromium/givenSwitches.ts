const PORT = '--remote-debugging-port'

/** Chromium's switches that the program takes on its command line. Others would take away what protects its pages. */
const ALLOWED = [
  // The program's tests need this port.
  PORT,
  // Some graphics drivers leave the window empty.
  '--disable-gpu',
  '--force-device-scale-factor',
]

export const givenSwitches = (programArguments: string[]) =>
  programArguments.filter((argument) => ALLOWED.includes(argument.replace(/=.*/, '')))

/** Leaves out the port, which only one browser can have. */
export const sharedSwitches = (switches: string[]) =>
  switches.filter((name) => !name.startsWith(PORT))
