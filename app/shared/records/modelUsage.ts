/** The tokens and the cost of one model reply, or of several together. */
export type ModelUsage = {
  /** At the full rate: what came from the provider's cache, or went into it, is counted apart. */
  input: number
  output: number
  cacheRead: number
  cacheWrite: number
  /** Estimated from list prices. Of the amounts, null means unknown and never nothing. */
  costUsd: number | null
  /** As the hosted service reports them. */
  billedUsd: number | null
  providerUsd: number | null
}
