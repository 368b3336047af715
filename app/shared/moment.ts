/** Whoever presses twice has done so by then, and nobody begins anything else so soon after a press. */
export const MOMENT_MS = 500
