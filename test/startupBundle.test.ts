/*
 * Reads the built page scripts and checks that the first ones to load pull in neither dictionaries
 * nor schemas, however indirectly.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

import { expect, test } from 'vitest'

const assets = join(import.meta.dirname, '..', 'dist', 'renderer', 'assets')

/** A script of the page with all that it can't run without. */
function bundle(name: string): string {
  const files = new Set(readdirSync(assets).filter((file) => file.startsWith(`${name}-`) && file.endsWith('.js')))
  // A Set also visits what is added during the loop, so imports of imports are followed, and a
  // cycle ends because no name is added twice.
  for (const file of files) {
    for (const [, imported = ''] of readFileSync(join(assets, file), 'utf8').matchAll(/(?:from|import)\s*"\.\/([^"]+)"/g)) files.add(imported)
  }
  return [...files].map((file) => readFileSync(join(assets, file), 'utf8')).join('\n')
}

test('what a start shows first waits for no dictionaries and no schemas', () => {
  const dictionary = /\p{Script=Han}{2}/u
  const schemas = /ZodError/
  // Shows that both patterns do match in a bundle that has these parts; otherwise their absence
  // below would prove nothing.
  expect(bundle('App')).toMatch(dictionary)
  expect(bundle('App')).toMatch(schemas)
  for (const name of ['index', 'page']) {
    expect(bundle(name).length).toBeGreaterThan(1000)
    expect(dictionary.exec(bundle(name))?.[0]).toBeUndefined()
    expect(schemas.exec(bundle(name))?.[0]).toBeUndefined()
  }
  expect(bundle('index').length).toBeLessThan(10_000)
})
