/** Empty for what is no address. */
export const hostOf = (address: string) => (URL.canParse(address) ? new URL(address).host : '')

/** The address of an operation that has its own, without a slash at its end. Null for "/v2" and the like. */
export const ownServerUrl = (address: unknown) => {
  if (typeof address !== 'string' || !URL.canParse(address)) return null
  const { protocol, href } = new URL(address)
  // Looks back so as not to try each place of a long row of slashes, which would hold up the program.
  return /^https?:$/.test(protocol) ? href.replace(/(?<!\/)\/+$/, '') : null
}
