type ModelOption = { value: string; note: string }

/** The models that can be chosen with the user's own key, the default first. */
export const MODEL_OPTIONS: Readonly<Partial<Record<string, ModelOption[]>>> = {
  openai: [
    { value: 'gpt-5.4', note: '(recommended - native computer use, 1M context)' },
    { value: 'gpt-5.5', note: '(most capable, most expensive - hardest reasoning tasks)' },
  ],
  anthropic: [
    { value: 'claude-sonnet-5', note: '(recommended - best balance, high-res vision)' },
    { value: 'claude-opus-4-8', note: '(expensive - very complicated tasks only)' },
    { value: 'claude-sonnet-4-6', note: '(cheaper, still capable)' },
    { value: 'claude-opus-4-7', note: '(very capable, expensive)' },
  ],
  meta: [
    { value: 'muse-spark-1.3', note: '(recommended - native computer use, mid price)' },
    { value: 'muse-wonder-1.0', note: '(most capable, most expensive)' },
    { value: 'muse-ember-1.0', note: '(cheapest)' },
  ],
}
