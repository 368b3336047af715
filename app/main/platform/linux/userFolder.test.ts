import { homedir } from 'node:os'
import { afterEach, expect, test, vi } from 'vitest'
import { userFolder } from './userFolder'

afterEach(() => {
  vi.unstubAllEnvs()
})

test.each([
  { given: '/data', folder: '/data' },
  { given: 'data', folder: `${homedir()}/.config` },
  { given: undefined, folder: `${homedir()}/.config` },
])('with $given, settings are in $folder', ({ given, folder }) => {
  vi.stubEnv('XDG_CONFIG_HOME', given)
  expect(userFolder('XDG_CONFIG_HOME', '.config')).toBe(folder)
})
