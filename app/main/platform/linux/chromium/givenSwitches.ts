/** Those of Chromium's switches that can be given to the program. Others would take away what protects its pages. */
const ALLOWED = [
  // For its tests.
  '--remote-debugging-port',
  // For a graphics driver that leaves the window empty.
  '--disable-gpu',
  '--force-device-scale-factor',
]

export const givenSwitches = (programArguments: string[]) =>
  programArguments.filter((argument) => ALLOWED.includes(argument.replace(/=.*/, '')))
