/** What a model is told of each action that it may ask for. */
export const TOOL_DESCRIPTIONS: Record<string, string> = {
  moveMouse: 'Move the cursor to capture-pixel coordinates.',
  click: 'Click at the current cursor position (prefer aimClick).',
  aimClick:
    "Click an element on screen. `target` is the element's visible label/text exactly as it appears (for an unlabeled icon, describe its appearance). The exact pixel location is resolved by the vision system.",
  clickAt: 'Click at explicit capture-pixel coordinates (prefer aimClick).',
  scroll: 'Scroll the wheel by dx/dy steps (positive dy scrolls down, positive dx scrolls right).',
  typeText: 'Type text into the focused field.',
  keyTap: 'Press a key, optionally with modifiers (control, alt, shift, command).',
  wait: 'Pause for `ms` milliseconds to let the UI settle or an app finish launching.',
  launchApp:
    'Open or switch to a desktop application installed on the computer (browser, editor, file manager, etc.), by name via the OS launcher. NOT for websites or web pages — those open inside a browser via openUrl.',
  openUrl:
    'Open a website or web page by its URL. Use this for any web destination (a site, web app, or online service); if you only have its name, supply the URL (e.g. https://www.wikipedia.org/). It opens via the OS and brings the browser to the front — you do NOT need to open or focus a browser first.',
  newTab: 'Open a new tab in the frontmost browser.',
  showDesktop: 'Minimize all windows to reveal the desktop.',
  windowOp: 'Minimize, maximize, or close the active window.',
  focusWindow: 'Bring an already-open application or window to the front by name or title.',
}
