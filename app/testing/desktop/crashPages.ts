import type { VirtualDesktop } from './startVirtualDesktop'

/** Ends the processes in which a program shows its pages. Its browser and its windows stay. */
export const crashPages = async ({ ask }: Pick<VirtualDesktop, 'ask'>, programId?: number) => {
  const browser = await ask('pgrep', '--full', `velmolink-${programId}-`)
  await ask('pkill', '-KILL', '--full', 'type=renderer', '--pgroup', browser)
}
