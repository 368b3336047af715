import type { Rectangle } from '../platform/desktop'

/**
 * Moves a window to the display that has the work area, given in physical pixels, and prints "moved" or
 * "same". One that is there already is left alone, since restoring it would make it flicker.
 */
export const winPlaceScript = (
  id: number,
  physicalWork: Rectangle | null | undefined,
  { maximize }: { maximize: boolean },
) => {
  const [x, y] = [physicalWork?.x, physicalWork?.y].map((edge) => Math.round(edge ?? 0))
  const isThere = physicalWork
    ? '[VLWin]::MonitorFromWindow($window, 2) -eq [VLWin]::MonitorFromPoint($origin, 2)'
    : '$true'
  return `
$ErrorActionPreference = 'Stop'
Add-Type '
using System;
using System.Runtime.InteropServices;
public struct VLPoint { public int X; public int Y; }
public static class VLWin {
  [DllImport("user32.dll")] public static extern IntPtr SetThreadDpiAwarenessContext(IntPtr context);
  [DllImport("user32.dll")] public static extern IntPtr MonitorFromWindow(IntPtr window, uint flags);
  [DllImport("user32.dll")] public static extern IntPtr MonitorFromPoint(VLPoint point, uint flags);
  [DllImport("user32.dll")] public static extern bool ShowWindowAsync(IntPtr window, int command);
  [DllImport("user32.dll")] public static extern bool SetWindowPos(
    IntPtr window, IntPtr after, int x, int y, int width, int height, uint flags);
}'
# PowerShell would be given scaled pixels.
[void][VLWin]::SetThreadDpiAwarenessContext([IntPtr](-3))
$window = [IntPtr]${id}
$origin = New-Object VLPoint
$origin.X = ${x}
$origin.Y = ${y}
$isThere = ${isThere}
if (-not $isThere) {
  # A maximized window would stay maximized where it was.
  [void][VLWin]::ShowWindowAsync($window, 9)
  [void][VLWin]::SetWindowPos($window, [IntPtr]::Zero, ${x}, ${y}, 0, 0, 0x15)
}
${maximize ? '[void][VLWin]::ShowWindowAsync($window, 3)' : ''}
if ($isThere) { 'same' } else { 'moved' }
`
}
