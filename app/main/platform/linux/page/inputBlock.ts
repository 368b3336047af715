import type { OpenWindow } from '../chromium/displayedBrowser'

type View = Pick<OpenWindow, 'page' | 'native'>

/** Keeps keys and mouse from a window's page while modal windows over it wait for an answer. */
export const createInputBlock = () => {
  let blockers = 0
  let view: View | undefined

  const tell = async ({ page }: View) => {
    await page.session.ask('Input.setIgnoreInputEvents', { ignore: blockers > 0 })
  }
  const release = async (view: View) => {
    await tell(view)
    // A page that got the focus while it was blocked would go on without the keyboard.
    const { renewFocus } = await view.native
    await renewFocus()
  }
  // A view that has gone meanwhile needs nothing more.
  const ignore = () => {}
  return {
    /** To be called for each new view of the window. */
    apply: (present: View) => {
      view = present
      if (blockers > 0) tell(present).catch(ignore)
    },
    block: () => {
      blockers += 1
      if (view) tell(view).catch(ignore)
    },
    unblock: () => {
      blockers -= 1
      if (view) release(view).catch(ignore)
    },
  }
}
