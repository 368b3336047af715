/** The tokens and the cost of one model reply, or of several together. */
export type ModelUsage = {
  /** The tokens at the full rate. Those that came from the provider's cache, or went into it, are counted apart. */
  input: number
  output: number
  cacheRead: number
  cacheWrite: number
  /** Estimated from list prices. An amount that is null is unknown, which does not mean that nothing was paid. */
  costUsd: number | null
  /** The hosted service reports this amount and the next. */
  billedUsd: number | null
  providerUsd: number | null
}
