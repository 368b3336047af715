import type { MouseButton, Point } from '../platform/desktop'

/** How many pixels of a page one step of the wheel scrolls. macOS counts the wheel in pixels. */
export const SCROLL_PIXELS_PER_STEP = 100

/** A model that wants a longer wait after an action gets no more than this. */
export const LONGEST_AFTER_MS = 10_000
/** The same for a wait that is an action of its own. */
export const LONGEST_WAIT_MS = 60_000

/** What the agent does with mouse and keyboard. Positions are pixels of the screenshot that it was shown. */
export type InputAction = { afterMs?: number } & (
  | ({ type: 'clickAt' } & Place & Click)
  | ({ type: 'moveMouse' } & Place)
  /** Clicks where the pointer is. */
  | ({ type: 'click' } & Click)
  | { type: 'dragPath'; path: Point[]; modifiers?: string[] }
  /** Counts in steps of the wheel, to the right and down. */
  | { type: 'scroll'; dx?: number; dy?: number; modifiers?: string[] }
  | { type: 'typeText'; text: string }
  | { type: 'keyTap'; key: string; modifiers?: string[] }
  | { type: 'wait'; ms: number }
  | DesktopPrimitive
  | WithoutPlace
)
/** Whether an action may change something. The others only help to see. */
export const isDeed = ({ type }: { type: string }) =>
  !['wait', 'moveMouse', 'scroll'].includes(type)

/** A model may forget the place, and is told so when the action is carried out. */
type Place = Partial<Point>
type Click = { button?: MouseButton; double?: boolean; modifiers?: string[] }

/** Each stands for a few keystrokes of the operating system. */
export type DesktopPrimitive =
  | { type: 'launchApp'; appName: string }
  | { type: 'openUrl'; url: string }
  | { type: 'newTab' }
  | { type: 'showDesktop' }
  | { type: 'windowOp'; op: 'minimize' | 'maximize' | 'close' }

/** The actions that are done, or whose place is found, before mouse or keyboard come in. */
type WithoutPlace =
  | {
      type: 'aimClick'
      target: string
      button?: MouseButton
      double?: boolean
      surface?: ClickSurface
      /** Nobody has named the surface. */
      surfaceInferred?: true
    }
  | { type: 'focusWindow'; appOrTitle: string }
/** Where a target lies that is in no window. The Start menu is any list of all applications. */
export type ClickSurface = 'taskbar' | 'dock' | 'start-menu' | 'desktop'
