/** Halves go up, for negative numbers too, and there is no negative zero. */
export const roundHalfUp = (value: number) => Math.round(value) + 0
