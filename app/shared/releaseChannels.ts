type ReleaseChannel = 'prod' | 'dev'
type Flavour = {
  appId: string
  /** Names the data folder, the entry in the system's key store and the single-instance lock. */
  productName: string
  /** Names the folder in which a downloaded update waits. */
  packageName: string
  artifactStem: string
  /** The folder on the file host. */
  r2Prefix: string
  siteUrl: string
  /** A release is built from this branch as fetched; without one, from the working copy. */
  branch?: string
}

// The application ids and all addresses here are placeholders, which a release fills in.
export const FILES_BASE_URL = 'https://files.velmolink.example'

/** The two builds of the program. They share no value, so that both fit on one computer. */
export const RELEASE_CHANNELS: Readonly<Record<ReleaseChannel, Flavour>> = {
  prod: {
    appId: 'example.velmolink',
    productName: 'VelmoLink',
    packageName: 'velmolink',
    artifactStem: 'VelmoLink',
    r2Prefix: 'downloads',
    siteUrl: 'https://velmolink.example',
    branch: 'prod',
  },
  dev: {
    appId: 'example.velmolink.dev',
    // The space matters: a start from a source checkout is called "VelmoLink-Dev".
    productName: 'VelmoLink Dev',
    packageName: 'velmolink-dev',
    artifactStem: 'VelmoLink-Dev',
    r2Prefix: 'dev',
    siteUrl: 'https://dev.velmolink.example',
  },
}

/** The hosted service's site, as its users know it. */
export const SITE_NAME = new URL(RELEASE_CHANNELS.prod.siteUrl).host

/** The address at which a build finds its updates, and users find the installers. */
export const feedUrl = (channel: ReleaseChannel) =>
  `${FILES_BASE_URL}/${RELEASE_CHANNELS[channel].r2Prefix}`

/** No channel is ever assumed, so a test build cannot land on the public feed by omission. */
export const parseChannelFlag = (args: readonly string[]) => {
  const [flag, another] = args.filter((arg) => arg === '--prod' || arg === '--dev')
  if (!flag || another) return null
  const channel: ReleaseChannel = flag === '--prod' ? 'prod' : 'dev'
  return { channel, rest: args.filter((arg) => arg !== flag) }
}
