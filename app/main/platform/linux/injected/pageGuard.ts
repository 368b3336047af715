import { hideBrowser, preventDefault } from './hideBrowser'

/** Runs in every page of the program before its own scripts. */
hideBrowser()

// The main process decides about each close, and only a page that objects makes Chromium ask.
if (self === top) addEventListener('beforeunload', preventDefault)

// The page stays where it is. This also catches addresses such as "mailto:", for which a program would start.
navigation.addEventListener('navigate', (event) => {
  if (!event.destination.sameDocument) preventDefault(event)
})
