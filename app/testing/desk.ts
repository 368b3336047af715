import { createCuaExecutor } from '../main/computerUse/cuaExecutor'
import type { InputAction } from '../main/input/inputAction'
import type { Platform } from '../main/platform/platform'
import { createCaptureHelpers } from '../main/screen/captureHelpers'
import { createCaptureScreen } from '../main/screen/captureScreen'
import type { Debug } from '../main/state/debugLog'
import { createSecretStorage } from '../main/state/secretStorage'
import { createSettings } from '../main/state/settings'
import { createStorage } from '../main/state/storage'
import { createWindowManager } from '../main/windows/windowManager'
import type { Hands } from './hands'

type Options = { platform: Platform; hands: Hands; userDataPath: string; debug?: Debug }

/** A chat whose run looks at a real desktop and acts on it, with all that this takes in the program. */
export const openDesk = async ({ platform, hands, userDataPath, debug = () => {} }: Options) => {
  const storage = createStorage({ userDataPath })
  const { id } = await storage.createConversation()
  const app = { isPackaged: false, getAppPath: () => '.', getPath: () => userDataPath }
  const parts = {
    ...{ input: hands.controller, getMainWindow: () => null, debug },
    windowManager: createWindowManager(platform),
  }
  const helpers = createCaptureHelpers({
    ...{ ...platform, ...parts, storage },
    settings: createSettings({ app, secretStorage: createSecretStorage(platform) }),
    captureScreen: createCaptureScreen(platform),
    emitStatus: () => {},
  })
  const executor = createCuaExecutor({ ...hands, ...parts, ...helpers })
  return {
    look: () => helpers.captureForCua(id),
    act: (actions: InputAction[]) => executor.runCuaActions(id, actions),
  }
}
