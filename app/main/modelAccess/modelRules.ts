export const JSON_OBJECT_RESPONSE_FORMAT = { type: 'json_object' } as const

/** Models that have refused a temperature since the program started, so that each does so only once. */
export const TEMPERATURE_UNSUPPORTED_MODELS = new Set<string>()

/** Models that have turned out to call functions in the same interface only when they do not reason. */
export const TOOLS_WITHOUT_REASONING_MODELS = new Set<string>()

/** Models whose service has no JSON mode, such as some that run on the user's own computer. */
export const JSON_MODE_UNSUPPORTED_MODELS = new Set<string>()

/** Reasoning models take a reasoning effort and no temperature. */
export const isReasoningModel = (model = '') => /^(gpt-5|o\d)/i.test(model)
