/** Writes into the line below a lock's buttons: what is wrong, or what is under way. */
export const hintIn =
  (line: HTMLElement) =>
  (text: string, tone: 'dim' | 'error' = 'error') => {
    line.className = `${tone} tone`
    line.textContent = text
  }
