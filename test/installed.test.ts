/*
 * Installs a copy of the program into a temporary folder, starts it from there and switches its
 * start at login on and off. `install` builds the folder layout, the owner runs from it, and a
 * client changes the preference. The test then reads the autostart folder to see what really was
 * written.
 */
import { cp, mkdir, readdir, readFile, symlink } from 'node:fs/promises'
import { join } from 'node:path'

import { expect, test } from 'vitest'

import { IndependentBackgroundStateSchema } from '#contract/wire/ownerState.ts'

import manifest from '../package.json' with { type: 'json' }
import { attachClient } from './client.ts'
import { createDataFolder, startProgram } from './owner.ts'

/** Lays the program where npm puts it, with what a package of it holds. */
async function install(folder: string): Promise<string> {
  const root = join(import.meta.dirname, '..')
  const modules = join(folder, 'node_modules')
  const program = join(modules, manifest.name)
  await mkdir(program, { recursive: true })
  // Copies just what the manifest lists, so a file missing from that list is missing here too and
  // the program fails as it would for a person.
  for (const name of ['package.json', ...manifest.files]) await cp(join(root, name), join(program, name), { recursive: true })
  // The dependencies are linked one by one beside the program, where Node looks for them when it
  // walks up from the program's folder.
  for (const name of await readdir(join(root, 'node_modules'))) await symlink(join(root, 'node_modules', name), join(modules, name))
  return program
}

test.runIf(process.platform === 'linux')('an installed program starts at login for as long as the person wants it', async () => {
  await using folder = await createDataFolder()
  const program = await install(folder.path)
  // Both variables point into the temporary folder, so the test leaves the real autostart folder
  // of whoever runs it alone.
  const environment = { XDG_DATA_HOME: folder.path, XDG_CONFIG_HOME: join(folder.path, 'config') }
  await using owner = startProgram(undefined, ['--veskbot-background'], environment, program)
  // The program puts its data in a folder of its own below XDG_DATA_HOME, so the client has to
  // look there.
  using client = await attachClient(join(folder.path, 'vesk-bot'))
  const autostart = join(environment.XDG_CONFIG_HOME, 'autostart')
  const change = async (startAtLogin: boolean) =>
    IndependentBackgroundStateSchema.parse(await client.control({ type: 'preferences', patch: { startAtLogin } })).management

  expect(await change(true)).toMatchObject({ registered: true, enabled: true })
  const [entry = ''] = await readdir(autostart)
  // The entry must name the installed copy by its full path, with quotes so that a space in it
  // does no harm.
  expect(await readFile(join(autostart, entry), 'utf8')).toContain(`Exec="${join(program, 'bin', 'veskbot')}" "--veskbot-background"`)
  expect(await change(false)).toMatchObject({ registered: false })
  // Switching off removes the entry itself, not just a flag inside it.
  expect(await readdir(autostart)).toEqual([])
  await client.control({ type: 'stop-service' })
  expect(await owner.ended).toBe(0)
})
