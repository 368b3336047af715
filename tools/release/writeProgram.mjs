import { cpSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { buildProgram } from '../build.mjs'
import { runNpm } from './runNpm.mjs'

export const PROCESSORS = { win32: ['x64'], darwin: ['x64', 'arm64'] }

/**
 * Writes what a system needs of the program, and no more. From the manifest Electron takes the name of the data
 * folder, and the settings the channel.
 */
export const writeProgram = async ({
  folder,
  system,
  channel,
  flavour: { packageName, productName },
}) => {
  const build = join(folder, 'dist')
  await buildProgram({ folder: build, releaseFor: system })
  const { version, description, type, main, dependencies } = readJson('package.json')
  const manifest = {
    name: packageName,
    productName,
    version,
    description,
    author: 'VelmoLink',
    type,
    main,
    velmoChannel: channel,
    dependencies: selectPackages(build, dependencies, system),
  }
  writeFileSync(join(folder, 'package.json'), JSON.stringify(manifest, null, 2))
  // With the lock, the versions are those of the checkout.
  for (const file of ['.npmrc', 'package-lock.json']) cpSync(file, join(folder, file))
  // By force, as some packages are for another processor or system than this one.
  runNpm(folder, 'install --omit=dev --omit=optional --no-bin-links --force')
}

/** The packages that a build names, and what they have for each processor of its system. */
const selectPackages = (build, dependencies, system) => {
  const code = readdirSync(build)
    .filter((name) => name.endsWith('.js'))
    .map((name) => readFileSync(join(build, name), 'utf8'))
    .join()
  const named = Object.entries(dependencies).filter(([name]) => code.includes(`"${name}"`))
  const { packages } = readJson('package-lock.json')
  const describe = (name) => packages[`node_modules/${name}`]
  const isNeeded = ([name]) => {
    const { os, cpu } = describe(name)
    const isNative = os?.includes(system) && cpu.some((one) => PROCESSORS[system].includes(one))
    // "get-windows" loads this one on macOS as well, where it does nothing.
    return isNative || name === '@mapbox/node-pre-gyp'
  }
  const optional = named.flatMap(([name]) =>
    Object.entries(describe(name).optionalDependencies ?? {}),
  )
  return Object.fromEntries([...named, ...optional.filter(isNeeded)])
}

const readJson = (path) => JSON.parse(readFileSync(path, 'utf8'))
