/**
 * Brings a window to the front together with the keyboard. Windows lets only the program in front do that, which the
 * script gets around by removing the lock's time-out and by joining the input of the window that is in front.
 */
export const winForegroundScript = (id: number) => `
$ErrorActionPreference = 'SilentlyContinue'
Add-Type '
using System;
using System.Runtime.InteropServices;
public static class VLFront {
  [DllImport("user32.dll")] public static extern bool SetForegroundWindow(IntPtr window);
  [DllImport("user32.dll")] public static extern bool BringWindowToTop(IntPtr window);
  [DllImport("user32.dll")] public static extern bool ShowWindowAsync(IntPtr window, int command);
  [DllImport("user32.dll")] public static extern bool IsIconic(IntPtr window);
  [DllImport("user32.dll")] public static extern IntPtr GetForegroundWindow();
  [DllImport("user32.dll")] public static extern uint GetWindowThreadProcessId(IntPtr window, IntPtr process);
  [DllImport("user32.dll")] public static extern bool AttachThreadInput(uint thread, uint to, bool attach);
  [DllImport("user32.dll")] public static extern bool SystemParametersInfo(
    uint action, uint number, IntPtr value, uint flags);
  [DllImport("kernel32.dll")] public static extern uint GetCurrentThreadId();
}'
$window = [IntPtr]${id}
if ([VLFront]::IsIconic($window)) { [void][VLFront]::ShowWindowAsync($window, 9) }
[void][VLFront]::SystemParametersInfo(0x2001, 0, [IntPtr]::Zero, 0)
$inFront = [VLFront]::GetWindowThreadProcessId([VLFront]::GetForegroundWindow(), [IntPtr]::Zero)
$own = [VLFront]::GetCurrentThreadId()
[void][VLFront]::AttachThreadInput($own, $inFront, $true)
[void][VLFront]::BringWindowToTop($window)
[void][VLFront]::SetForegroundWindow($window)
[void][VLFront]::AttachThreadInput($own, $inFront, $false)
`
