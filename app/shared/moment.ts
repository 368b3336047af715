/** Whoever presses twice has done so by then, and nobody begins anything else so soon after a press. */
export const MOMENT_MS = 500

/** Whoever has added nothing to a text for so long has left it as it is. */
export const LEFT_MS = 600_000
