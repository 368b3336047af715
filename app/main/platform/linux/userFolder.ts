import { homedir } from 'node:os'
import { isAbsolute, join } from 'node:path'

/** A folder that the user may have moved. Desktops agree that a variable without a full path does not count. */
export const userFolder = (variable: string, usual: string) => {
  const given = process.env[variable] ?? ''
  return isAbsolute(given) ? given : join(homedir(), usual)
}
