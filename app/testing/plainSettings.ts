import { createSettings } from '../main/state/settings/settings'

/** The program's settings in this folder. Their keys are kept as they are: a test has no keyring. */
export const plainSettings = (userDataPath: string) =>
  createSettings({
    app: { isPackaged: false, getAppPath: () => '.', getPath: () => userDataPath },
    secretStorage: { encryptSecret: String, readSecret: String },
  })
