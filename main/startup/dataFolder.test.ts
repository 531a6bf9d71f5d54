/*
 * Pins down how the data folder is chosen from platform, variables and mode, and how the choice
 * reaches the process's own environment and that of its children. All of it works on plain values,
 * so no folder is touched.
 */
import { expect, test } from 'vitest'

import { resolveDataDir } from './dataFolder.ts'
import { entryEnvironment } from './entryEnvironment.ts'
import { desktopLaunchEnvironment } from './registrationScope.ts'

test.each<[string, NodeJS.ProcessEnv, boolean, string]>([
  ['linux', {}, false, '/home/a/.local/share/vesk-bot'],
  ['linux', { XDG_DATA_HOME: '/data', VESKBOT_DATA_DIR: '' }, true, '/data/vesk-bot-dev'],
  ['darwin', {}, false, '/home/a/Library/Application Support/Vesk Bot'],
  ['win32', { APPDATA: 'C:\\A' }, true, 'C:\\A\\Vesk Bot Dev'],
  ['linux', { VESKBOT_DATA_DIR: 'own' }, false, 'own'],
])('on %s with %o (development: %s) the data lies in %s', (platform, env, dev, expected) => {
  // The platform is passed in and picks the path rules, so the Windows row holds on any system.
  expect(resolveDataDir({ platform, env, homedir: '/home/a', dev })).toBe(expected)
})

test('a folder given by switch counts like a variable, which wins; children get the resolved one', () => {
  const argv = ['--user-data-dir=/by/switch']
  // The display path is dropped from the copy, and the switch fills the variable that is missing.
  expect(entryEnvironment({ VESKBOT_DATA_DIR_DISPLAY_PATH: 'x' }, argv)).toEqual({ VESKBOT_DATA_DIR: '/by/switch' })
  expect(entryEnvironment({ VESKBOT_DATA_DIR: '/by/variable' }, argv)).toEqual({ VESKBOT_DATA_DIR: '/by/variable' })

  // Outside development, an environment without the variable is expected to stay as it is; one
  // that has it, even empty, gets the resolved folder.
  expect(desktopLaunchEnvironment({ dev: false, env: { A: '1' } }, '/data')).toEqual({ A: '1' })
  expect(desktopLaunchEnvironment({ dev: false, env: { VESKBOT_DATA_DIR: '' } }, '/data')).toEqual({ VESKBOT_DATA_DIR: '/data' })
  expect(desktopLaunchEnvironment({ dev: true, env: {} }, '/data')).toEqual({ VESKBOT_DATA_DIR: '/data' })
})
