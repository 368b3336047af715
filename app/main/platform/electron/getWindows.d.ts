/** What the program uses of the package `get-windows`, which is installed on macOS only. */
declare module 'get-windows' {
  type Options = { accessibilityPermission: boolean }
  type Window = {
    id: number
    title: string
    owner: { name: string; path: string; processId: number }
    bounds: { x: number; y: number; width: number; height: number }
  }
  export const openWindows: (options: Options) => Promise<Window[]>
  export const activeWindow: (options: Options) => Promise<Window | undefined>
}
