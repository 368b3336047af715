/** What the agent sees of the user's desktop and does there, in Electron's shapes where Electron has any. */

export type Point = { x: number; y: number }
export type Size = { width: number; height: number }
export type Rectangle = Point & Size

export interface Screen {
  getPrimaryDisplay(): Display
  getAllDisplays(): Display[]
  /** The display that holds the largest part of the rectangle. */
  getDisplayMatching(rectangle: Rectangle): Display
  getCursorScreenPoint(): Point
  /** Whether a mouse button or a modifier key is down, whoever presses it. Only Linux tells. */
  isInputHeld?(): boolean
  /** Exists only where the pointer moves in other units than windows are placed in. */
  dipToScreenRect?(window: null, rectangle: Rectangle): Rectangle
  dipToScreenPoint?(point: Point): Point
  /** Pixels of the screen for each of a page's. Exists only where windows are placed in pixels of the screen. */
  getPageScale?(): number
  /** Comes once the display is in no list any more. */
  on(event: 'display-removed', listener: () => void): unknown
  /** Comes when a display has another size, say. */
  on(event: 'display-metrics-changed', listener: () => void): unknown
}
export type Display = {
  id: number | string
  /** Counts in logical pixels, as the work area does. */
  bounds: Rectangle
  /** The part that task bars and menu bars leave free. */
  workArea: Rectangle
  /** Physical pixels for each logical one. */
  scaleFactor: number
}

/** Captures displays at their full resolution. On macOS a command of the system does it instead. */
export interface Screenshots {
  listDisplays(): Promise<CapturedDisplay[]>
  /** Answers a PNG, always the same for the same screen. */
  capture(displayName: string): Promise<Buffer>
  /** Answers a bitmap, or null when there is none. It comes quickly, and is no picture for a person. */
  thumbnail(display: Display, size: Size): Promise<Buffer | null>
}
/** The place and size of a display in physical pixels. */
type CapturedDisplay = { name: string; left: number; top: number } & Size

export interface ImageService {
  /** Each answers an empty image for what it cannot read. */
  createFromBuffer(png: Buffer): NativeImage
  createFromDataURL(address: string): NativeImage
  createFromPath(path: string): NativeImage
  /** Takes blue, green, red and alpha of each pixel, row by row. */
  createFromBitmap(pixels: Buffer, size: Size): NativeImage
}
export interface NativeImage {
  isEmpty(): boolean
  getSize(): Size
  toPNG(options?: { scaleFactor: number }): Buffer
  toDataURL(): string
  toBitmap(): Buffer
  /** Gives exactly this size. */
  resize(options: Size & { quality: 'good' | 'best' }): NativeImage
  crop(rectangle: Rectangle): NativeImage
  /** Adds the picture as it is drawn for displays of another scale. */
  addRepresentation(options: { scaleFactor: number; buffer: Buffer }): void
  /** The scales that the image has a picture for, the first of them 1. */
  getScaleFactors(): number[]
}

/** Mouse and keyboard as a program moves them. Each call is done when it returns, and fails for an unknown key. */
export interface SyntheticInput {
  moveMouse(x: number, y: number): void
  /** Moves with the left button held. */
  dragMouse(x: number, y: number): void
  /** A double click is two clicks, but on macOS only the second of them. */
  mouseClick(button: MouseButton, double: boolean): void
  mouseToggle(direction: 'down' | 'up', button: MouseButton): void
  /** Up and to the left is positive. A step is 100 on macOS, 120 on Windows and 1 elsewhere. */
  scrollMouse(x: number, y: number): void
  /** Without modifiers the second argument must be left out. */
  keyTap(key: string, modifiers?: string[]): void
  keyToggle(key: string, direction: 'down' | 'up'): void
  /** The size of the primary display, in the unit of the moves. */
  getScreenSize(): Size
}
export type MouseButton = 'left' | 'right' | 'middle'

export interface Clipboard {
  readText(): Promise<string>
  writeText(text: string): Promise<void>
  /** Keeps the text out of clipboard histories and clouds, as far as they heed the mark for it. */
  writeConcealedText(text: string): Promise<void>
  /** Lets only the window in front read the text. Exists where others might get it, heeding the mark or not. */
  writeSecret?(text: string): Promise<void>
  /** Keeps what lies there beside text, such as files. The answer gives it back. Null where there is only text. */
  keepOthers?(): Promise<(() => Promise<void>) | null>
  /** Settles when a program next reads that text. Exists where programs heed later keys while they ask for it. */
  nextRead?(): Promise<void>
}

export interface GlobalShortcut {
  /** Answers whether the chord is held now: another program may have it. */
  register(chord: string, callback: () => void): boolean
  unregister(chord: string): void
}

/** The windows of all programs. */
export interface WindowList {
  /** Lists them front to back. */
  openWindows(options: WindowListOptions): Promise<SystemWindow[]>
  activeWindow(options: WindowListOptions): Promise<SystemWindow | undefined>
}
/** False asks the user for nothing, and browsers for no address. */
export type WindowListOptions = { accessibilityPermission: false }
export type SystemWindow = {
  id: number
  title?: string
  owner?: {
    name?: string
    /** What the menu of applications calls it, where that is known. */
    menuNames?: string[]
    path?: string
    processId?: number
  }
  bounds?: Rectangle
  /** The place of the window with its title bar, where the bounds leave that out. */
  frame?: Rectangle
  /** It is minimized, say, or on another workspace. Only Linux tells. */
  isHidden?: boolean
  /** It holds tools for another window, as those beside a picture. Only Linux tells. */
  isToolbox?: true
}

/** What the user has granted on macOS. */
export interface MacPermissions {
  /** Stays the same for as long as the program runs. */
  getMediaAccessStatus(medium: 'screen'): string
  /** The system asks the user only when told to prompt. */
  isTrustedAccessibilityClient(prompt: boolean): boolean
}
/** What macOS tells of the user's permissions, and of what happens on the desktop. */
export interface SystemPreferences extends MacPermissions {
  /** Answers the id that ends the subscription. */
  subscribeWorkspaceNotification(name: string, callback: () => void): number
  unsubscribeWorkspaceNotification(id: number): void
}
