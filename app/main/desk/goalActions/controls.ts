const CONTROLS =
  'menu|menubar|button|tab|toolbar|dropdown|drop-down|ribbon|field|textbox|link|pane|checkbox|combobox'
const CONTROL_RE = new RegExp(`\\b(?:${CONTROLS})\\b`, 'i')
const IN_WINDOW_RE = new RegExp(
  `\\b(?:${CONTROLS}|window|dialog|panel|sidebar|chat|message|input|close|minimize|maximize)\\b`,
  'i',
)
const MENU_BAR_LABEL_RE =
  /^"? ?(?:file|edit|view|format|insert|help|tools|window|options|selection|run|terminal|go|bookmarks|history|favorites|favourites) ?"?$/i

/** One click is enough for a control, and a second one may undo the first. */
export const namesControl = (text: string) => CONTROL_RE.test(text)

/** Whether the whole target is such a label, as "File" is. */
export const isMenuBarLabel = (target: string) => MENU_BAR_LABEL_RE.test(target)

/** Whether the target can be neither an application nor a file. One of those labels is an application, too. */
export const isPartOfWindow = (target: string) =>
  IN_WINDOW_RE.test(target) || (isMenuBarLabel(target) && !/\bterminal\b/i.test(target))
