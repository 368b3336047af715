/** Packs the checkout that it lies in. "npm run package" calls it, and says what is wanted. */
import '../setUp.mjs'
import { cpSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join, resolve } from 'node:path'
import { MAC_REASONS } from '../macReasons.mjs'
import { writeIcns, writeIco } from './appIcon.mjs'
import { runNpm } from './runNpm.mjs'
import { PROCESSORS, writeProgram } from './writeProgram.mjs'

const { feedUrl, RELEASE_CHANNELS } = await import('../../dist/releaseChannels.js')

const packHere = async ({ channel, system, end, folder }) => {
  const flavour = RELEASE_CHANNELS[channel]
  const work = join(folder, 'work')
  const program = join(work, 'program')
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(program, { recursive: true })
  await writeProgram({ folder: program, system, channel, flavour })
  await Promise.all([writeIco(join(work, 'icon.ico')), writeIcns(join(work, 'icon.icns'))])

  const builder = loadBuilder()
  await builder.build({
    projectDir: work,
    targets: chooseTargets(builder, { system, isFolder: end === '--dir' }),
    publish: end === '--publish' ? 'always' : 'never',
    config: {
      ...describeRelease({ flavour, system }),
      // The program looks for updates at the first address.
      publish: [
        { provider: 'generic', url: feedUrl(channel) },
        ...(end === '--publish' ? [describeStorage(flavour)] : []),
      ],
      directories: { app: program, buildResources: work, output: folder },
    },
  })
  rmSync(work, { recursive: true })
}

/** This tool is large, and nobody needs it but those who package. */
const loadBuilder = () => {
  const folder = resolve('release/packager')
  cpSync('tools/release/packager', folder, { recursive: true })
  runNpm(folder, 'ci')
  return createRequire(join(folder, 'package.json'))('electron-builder')
}

const chooseTargets = ({ Platform, Arch }, { system, isFolder }) => {
  if (system === 'win32') return Platform.WINDOWS.createTarget(isFolder ? 'dir' : 'nsis', Arch.x64)
  // Updates come as the archive, and new users take the image.
  return isFolder
    ? Platform.MAC.createTarget('dir')
    : Platform.MAC.createTarget(['dmg', 'zip'], Arch.universal)
}

const describeRelease = ({ flavour: { appId, productName, artifactStem }, system }) => {
  const processors = PROCESSORS[system].map((processor) => `${system}-${processor}`).join('|')
  const entitlements = resolve('tools/release/entitlements.plist')
  return {
    appId,
    productName,
    artifactName: `${artifactStem}.\${ext}`,
    electronVersion: JSON.parse(readFileSync('package.json', 'utf8')).devDependencies.electron,
    // Electron's own tools read this variable as well. It names a folder with Electron's files, in place of a download.
    electronDist: process.env.ELECTRON_OVERRIDE_DIST_PATH,
    // Plain files, as in a checkout: the system starts some of them as programs.
    asar: false,
    npmRebuild: false,
    files: [
      'dist/**/*',
      // Leaves out what the packages were made from, and what they have for other systems.
      '!**/*.{ts,cts,mts,map,c,cc,h,hh,S,asm,inc,def,gypi}',
      `!**/prebuilds/!(${processors})/**`,
    ],
    win: { icon: 'icon.ico' },
    // The agent is kept out of the uninstaller, which is known by its title. Other languages would translate that.
    nsis: { installerLanguages: 'en_US' },
    mac: {
      icon: 'icon.icns',
      category: 'public.app-category.productivity',
      extendInfo: MAC_REASONS,
      entitlements,
      entitlementsInherit: entitlements,
      // The packages are the same for both processors, and hold what each of them needs.
      x64ArchFiles: '**/node_modules/**',
    },
  }
}

const describeStorage = ({ r2Prefix }) => ({
  provider: 's3',
  endpoint: process.env.VL_STORAGE_ENDPOINT,
  bucket: process.env.VL_STORAGE_BUCKET,
  region: 'auto',
  path: r2Prefix,
  // The bucket itself says who may read.
  acl: null,
})

await packHere(JSON.parse(process.argv[2]))
