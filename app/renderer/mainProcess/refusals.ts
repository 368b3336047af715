/** A request that has failed counts as one that was refused. */
export const asRefusal = ({ message }: Error) => ({ ok: false as const, error: message })
