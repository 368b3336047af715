import type { ModelUsage } from '../../shared/records/modelUsage'

export const BILLED_HEADER = 'x-velmo-cost-usd-micros'
export const PROVIDER_HEADER = 'x-velmo-provider-cost-usd-micros'

export type Tokens = Pick<ModelUsage, 'input' | 'output' | 'cacheRead' | 'cacheWrite'>
/** US dollars for a million tokens of each kind. */
type Rates = Tokens
/** What a record lacks counts as no tokens, and as an unknown amount. */
type Incomplete = Partial<ModelUsage>
type Answer = { headers?: Pick<Headers, 'get'> }

/** The first rule that matches a model's id counts, and without one its price is unknown. */
const RATE_RULES: [RegExp, Rates][] = [
  [/claude.*haiku/i, { input: 1, output: 5, cacheRead: 0.1, cacheWrite: 1.25 }],
  [/claude.*fable/i, { input: 10, output: 50, cacheRead: 0.25, cacheWrite: 12.5 }],
  // Opus 4 and 4.1. The ids of the first end with a date.
  [/opus-4-1\b|opus-4-20/i, { input: 15, output: 75, cacheRead: 1.5, cacheWrite: 18.75 }],
  [/claude.*opus/i, { input: 5, output: 25, cacheRead: 0.5, cacheWrite: 6.25 }],
  [/claude.*sonnet-5/i, { input: 2, output: 10, cacheRead: 0.2, cacheWrite: 2.5 }],
  [/claude.*sonnet/i, { input: 3, output: 15, cacheRead: 0.3, cacheWrite: 3.75 }],
  [/computer-use-preview/i, { input: 3, output: 12, cacheRead: 0.75, cacheWrite: 0 }],
  [/gpt-5\.4/i, { input: 2.5, output: 15, cacheRead: 0.25, cacheWrite: 0 }],
  [/gpt-5\.5/i, { input: 5, output: 30, cacheRead: 0.5, cacheWrite: 0 }],
  [/gpt-5\.6-terra/i, { input: 2, output: 12, cacheRead: 0.2, cacheWrite: 2.5 }],
  [/gpt-5\.6-sol/i, { input: 4, output: 20, cacheRead: 0.4, cacheWrite: 5 }],
  [/gpt-5\.6-luna/i, { input: 0.2, output: 1.2, cacheRead: 0.02, cacheWrite: 0.25 }],
  [/gpt-5.*mini/i, { input: 0.25, output: 2, cacheRead: 0.025, cacheWrite: 0 }],
  [/gpt-5.*nano/i, { input: 0.05, output: 0.4, cacheRead: 0.005, cacheWrite: 0 }],
  [/gpt-5/i, { input: 1.25, output: 10, cacheRead: 0.125, cacheWrite: 0 }],
  // These match whole ids, since the variants have price lists of their own.
  [/^muse-wonder-[\d.]+$/i, { input: 4, output: 20, cacheRead: 0.2, cacheWrite: 0 }],
  [/^muse-spark-[\d.]+$/i, { input: 1.25, output: 4.25, cacheRead: 0.15, cacheWrite: 0 }],
]

export const ratesForModel = (model = '') =>
  RATE_RULES.find(([pattern]) => pattern.test(model))?.[1] ?? null

/** Estimated from list prices, to the microdollar. Null for a model without a known price. */
export const costUsd = (model: string | undefined, usage: Partial<Tokens> | null) => {
  const rates = ratesForModel(model)
  if (!rates || !usage) return null
  // Whole numbers, since a half that is off by a floating-point error would round the wrong way.
  const nanodollars = (field: keyof Tokens) => Math.round(rates[field] * 1000) * (usage[field] ?? 0)
  const sum =
    nanodollars('input') +
    nanodollars('output') +
    nanodollars('cacheRead') +
    nanodollars('cacheWrite')
  return Math.round(sum / 1000) / 1_000_000
}

export const emptyUsage = (): ModelUsage => ({
  input: 0,
  output: 0,
  cacheRead: 0,
  cacheWrite: 0,
  costUsd: null,
  billedUsd: null,
  providerUsd: null,
})

/** Adds a reply to a run's total, which it changes. */
export const accumulate = (model: string | undefined, total: ModelUsage, reply: Incomplete) => {
  const sum = sumOf(total, reply)
  return Object.assign(total, sum, { costUsd: costUsd(model, sum) })
}

/** What two parts of a run used together. */
export const combineUsage = (a: Incomplete | null, b: Incomplete | null) =>
  a || b ? sumOf(a ?? {}, b ?? {}) : null

/** What a total has gained since an earlier copy of it. */
export const usageSince = (total: Incomplete | null, mark: Incomplete | null) =>
  total ? differenceOf(total, mark ?? {}) : null

/** What the hosted service charged for a reply. Other providers do not say. */
export const billedUsdFromResponse = (res: Answer | null) => costFrom(res, BILLED_HEADER)
/** What the same reply cost the hosted service. */
export const providerUsdFromResponse = (res: Answer | null) => costFrom(res, PROVIDER_HEADER)

/** Prices the tokens of one reply, and adds them to the run's total if there is one. */
export const noteUsage = (
  model: string | undefined,
  tokens: Tokens,
  res: Answer | null,
  sink?: ModelUsage | null,
): ModelUsage => {
  const usage = {
    ...tokens,
    costUsd: costUsd(model, tokens),
    billedUsd: billedUsdFromResponse(res),
    providerUsd: providerUsdFromResponse(res),
  }
  if (sink) accumulate(model, sink, usage)
  return usage
}

const sumOf = (a: Incomplete, b: Incomplete) =>
  combine(a, b, { tokens: (one, other) => one + other, amount: sumOfAmounts })
const differenceOf = (total: Incomplete, mark: Incomplete) =>
  combine(total, mark, { tokens: (one, other) => one - other, amount: amountSince })

type Combining = {
  tokens: (a: number, b: number) => number
  amount: (a: Amount, b: Amount) => number | null
}
const combine = (a: Incomplete, b: Incomplete, { tokens, amount }: Combining): ModelUsage => ({
  input: tokens(a.input ?? 0, b.input ?? 0),
  output: tokens(a.output ?? 0, b.output ?? 0),
  cacheRead: tokens(a.cacheRead ?? 0, b.cacheRead ?? 0),
  cacheWrite: tokens(a.cacheWrite ?? 0, b.cacheWrite ?? 0),
  costUsd: amount(a.costUsd, b.costUsd),
  billedUsd: amount(a.billedUsd, b.billedUsd),
  providerUsd: amount(a.providerUsd, b.providerUsd),
})

type Amount = number | null | undefined
const sumOfAmounts = (a: Amount, b: Amount) => {
  const known = a ?? b ?? null
  return known === null ? null : (a ?? 0) + (b ?? 0)
}
const amountSince = (total: Amount, mark: Amount) =>
  total === null || total === undefined ? null : total - (mark ?? 0)

const costFrom = (res: Answer | null, header: string) => {
  const value = res?.headers?.get(header)
  if (!value) return null
  const microdollars = Number(value)
  return Number.isFinite(microdollars) ? microdollars / 1_000_000 : null
}
