import { findWindow } from '../../windows/windowList'
import type { ActionCtx } from './actionCtx'

/**
 * Puts the window of an application that has come to the front where the model sees it. Answers whether it was on
 * another display before.
 */
export const createPlaceLaunched =
  ({ windowManager, workAreas, debug }: ActionCtx) =>
  async (app: string, order: 'fenceForegroundWindow' | 'maximizeForegroundApp') => {
    // Without a window of its own, that of another application would come to the front.
    if (!findWindow(await windowManager.listOpenWindows(), app, { appOnly: true })) return false
    const placed = await windowManager[order](workAreas())
    if (!placed.ok || !placed.moved) return false
    debug('launch.windowFenced', { app, title: placed.title })
    return true
  }
