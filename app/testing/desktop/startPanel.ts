import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { actUntil } from '../waitUntil'
import type { VirtualDesktop } from './startVirtualDesktop'

/** Starts a panel with a tray, in the bottom right corner. It is as wide as the icons in it. */
export const startPanel = async (
  { env, ask }: Pick<VirtualDesktop, 'env' | 'ask'>,
  { height = 26 } = {},
) => {
  const place = ['--edge', 'bottom', '--align', 'right', '--widthtype', 'request']
  const panel = spawn('trayer', [...place, '--height', `${height}`], { env, stdio: 'ignore' })
  await once(panel, 'spawn')

  const findWindows = async (program: string) =>
    (await ask('xdotool', 'search', '--onlyvisible', '--class', program)).split('\n')
  const findPanel = async () => (await findWindows('trayer')).at(-1)
  await actUntil(
    'the panel is shown',
    // A busy window manager may take a window that has just come for one that has gone.
    () => ask('xdotool', 'search', '--name', '^panel$', 'windowmap'),
    findPanel,
  )

  /** Clicks the program's icon, which is the only one. */
  const click = async (button: 'left' | 'right') => {
    const window = String(await findPanel())
    const middle = `${height / 2}`
    const number = button === 'left' ? '1' : '3'
    await ask('xdotool', 'mousemove', '--window', window, middle, middle, 'click', number)
  }
  return {
    click,
    openMenu: () => {
      let before = Number.POSITIVE_INFINITY
      const countWindows = async () => (await findWindows('velmolink')).length
      return actUntil(
        'the menu is open',
        async () => {
          before = await countWindows()
          await click('right')
        },
        async () => (await countWindows()) > before,
      )
    },
    end: async () => {
      panel.kill()
      await once(panel, 'exit')
    },
  }
}
