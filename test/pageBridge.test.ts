/*
 * Checks in a real window that page code can neither replace nor remove the bridge's globals, and
 * that `veskbotSkillDrop` answers with an id only for a file that exists on disk.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'

import { createDataFolder } from './owner.ts'
import { openWindow, quit } from './window.ts'

test('a page keeps its way out of the window, and gets an id for files on the disk alone', async () => {
  await using folder = await createDataFolder()
  await using window = await openWindow(folder.path)
  const { page } = window
  await page.getByRole('button').first().waitFor()

  // Keeps the names that could be overwritten, deleted or were not frozen, so an empty list means
  // all three held for each global.
  const replaced = await page.evaluate(() =>
    ['veskbot', 'veskbotStartup', 'veskbotSkillDrop'].filter(
      (name) => Reflect.set(globalThis, name, 1) || Reflect.deleteProperty(globalThis, name) || !Object.isFrozen(Reflect.get(globalThis, name)),
    ),
  )
  expect(replaced).toEqual([])

  await chooseFile(page, import.meta.filename)
  // Of the five drops only the first gets an id: a file made in the page spoils its whole list,
  // and an empty list, null and 21 files give null.
  const ids = await page.evaluate(`{
    const [file] = input.files
    const drops = [[file], [file, new File(['x'], 'made.md')], [], null, Array(21).fill(file)]
    Promise.all(drops.map((files) => veskbotSkillDrop(files)))
  }`)
  expect(ids).toEqual([expect.stringMatching(/^[\da-f-]{36}$/), null, null, null, null])
  await quit(window)
})

/** In the page's `input`, as a person does it: the test runner's own way only copies the content. */
async function chooseFile(page: Page, path: string): Promise<void> {
  const session = await page.context().newCDPSession(page)
  const expression = `globalThis.input = Object.assign(document.createElement('input'), { type: 'file' })`
  // The protocol names the input by the handle that evaluating it returns.
  const { objectId = '' } = (await session.send('Runtime.evaluate', { expression })).result
  await session.send('DOM.setFileInputFiles', { files: [path], objectId })
}
