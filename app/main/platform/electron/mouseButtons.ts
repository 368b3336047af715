import koffi from 'koffi'
import type { MouseButton, SyntheticInput } from '../desktop'

type Clicks = Pick<SyntheticInput, 'mouseClick' | 'mouseToggle'>

const SWAPPED = { left: 'right', right: 'left', middle: 'middle' } as const

/** Left-handed users swap two buttons, and Windows then takes a posted left one for a right click, as from the mouse. */
export const createClicks = (robot: Clicks, areSwapped: () => boolean): Clicks => {
  const buttonFor = (click: MouseButton) => (areSwapped() ? SWAPPED[click] : click)
  return {
    mouseClick: (click, double) => robot.mouseClick(buttonFor(click), double),
    mouseToggle: (direction, click) => robot.mouseToggle(direction, buttonFor(click)),
  }
}

/** Tells whether the system swaps the buttons that are posted. On macOS it does not, since a post names the click. */
export const loadAreSwapped = () => {
  if (process.platform !== 'win32') return () => false
  const ARE_SWAPPED = 23
  const readMetric = koffi.load('user32.dll').func('int __stdcall GetSystemMetrics(int)')
  return () => readMetric(ARE_SWAPPED) !== 0
}
