/*
 * Drives the real window against a scripted model server that changes five files in the Bot's
 * home, and then takes the changes back through the Changes pane. The proof is a comparison of the
 * folder before and after. `contents` makes that snapshot, so it has to be taken after the files
 * are written and before the message is sent.
 */
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'

import { attachClient } from './client.ts'
import { lastText, startModelServer } from './modelServer.ts'
import { createDataFolder } from './owner.ts'
import { connectModel, openWindow, quit } from './window.ts'

async function contents(folder: string): Promise<Record<string, string>> {
  const files = (await readdir(folder, { recursive: true, withFileTypes: true })).filter((entry) => entry.isFile())
  return Object.fromEntries(await Promise.all(files.map(async ({ parentPath, name }) => {
    const path = join(parentPath, name)
    // The key is the path within the folder, without the leading separator. Hex keeps each byte,
    // so a changed line ending shows up too.
    return [path.slice(folder.length + 1), (await readFile(path)).toString('hex')] as const
  })))
}

test('a person sees what the Bot changed, reads it, and takes all of it back', async () => {
  await using server = await startModelServer()
  await using folder = await createDataFolder()
  await using window = await openWindow(folder.path)
  const { page } = window
  await connectModel(page, server)
  using client = await attachClient(folder.path)
  const [bot] = await client.brain.call('bots.list')
  const home = join(folder.path, 'bots', bot?.id ?? '', 'home')
  await mkdir(join(home, 'notes'), { recursive: true })
  // The line endings are mixed on purpose: a restore that normalised them would fail the last
  // comparison.
  for (const name of ['a.txt', 'b.txt', 'notes/c.txt', 'd.txt']) await writeFile(join(home, name), `first ${name}\r\nsecond\n`)
  const before = await contents(home)

  // One edit, two files overwritten, one added and one deleted make the five files that the card
  // counts.
  const calls = [
    { tool: 'edit_file', input: { path: 'a.txt', old: 'second', new: 'another' } },
    { tool: 'write_file', input: { path: 'b.txt', content: 'new\n' } },
    { tool: 'write_file', input: { path: 'notes/c.txt', content: 'new\n' } },
    { tool: 'write_file', input: { path: 'e.txt', content: 'added\n' } },
    { tool: 'apply_patch', input: { patch: '*** Begin Patch\n*** Delete File: d.txt\n*** End Patch' } },
  ]
  // Each request to the model takes one call off the list. Once the list is empty the model
  // answers with plain text, which ends the turn.
  server.answer = (request) => [calls.shift() ?? lastText(request)]
  const message = page.getByRole('textbox', { name: 'Message' })
  await message.fill('Please')
  await message.press('Enter')
  // Permission is given once for the whole run; nothing below would answer a second question.
  await page.getByRole('button', { name: 'Always allow' }).click()

  const card = page.getByRole('region', { name: '5 files changed' })
  await card.waitFor()
  expect(await card.getByRole('listitem').count()).toBe(5)
  await card.getByRole('button', { name: 'a.txt' }).first().click()
  const pane = page.getByRole('complementary', { name: 'Changes' })
  await pane.getByText('another').waitFor()
  await pane.getByRole('button', { name: 'Back to the files' }).click()
  await pane.getByRole('checkbox', { name: 'Choose all' }).check()
  await pane.getByRole('button', { name: 'Take back 5 files' }).click()
  await pane.getByRole('button', { name: 'Yes, take back 5 files' }).click()
  await page.getByRole('region', { name: 'All changes were taken back' }).waitFor()
  // Equal maps mean that e.txt is gone again, d.txt is back, and the other three have their old
  // bytes.
  expect(await contents(home)).toEqual(before)
  await quit(window)
}, 120_000)
