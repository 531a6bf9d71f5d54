/*
 * Derives a build's name by hashing its version together with a hash of its code. The code's hash
 * comes from a prepared file beside the entry, or else from the modules in that folder.
 */
import { createHash } from 'node:crypto'
import { readFile, readdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'

const HASH = /^[0-9a-f]{64}$/

/** Names the code that runs: two builds of one version still tell each other apart. */
export async function bundleIdentity(entry: string, version: string): Promise<string> {
  const folder = dirname(entry)
  // A file that can't be read becomes an empty text, which fails the pattern and leads to hashing.
  const prepared = await readFile(join(folder, 'startup-bundle.sha256'), 'utf8').catch(() => '')
  const bundle = HASH.test(prepared.trim()) ? prepared.trim() : await hashModules(folder, entry)
  return createHash('sha256').update(version).update(bundle).digest('hex')
}

async function hashModules(folder: string, entry: string): Promise<string> {
  const hash = createHash('sha256')
  // Sorted because `readdir` promises no order, and another order would give another hash.
  const modules = (await readdir(folder)).filter((name) => name.endsWith('.js')).sort()
  for (const name of modules) hash.update(name).update(await readFile(join(folder, name)))
  if (modules.length === 0) hash.update(await readFile(entry))
  return hash.digest('hex')
}
