/*
 * Makes sure of Chromium and a current build, then imports each chosen benchmark and prints a line
 * for every ratio it measures.
 */
import { globSync } from 'node:fs'
import { join } from 'node:path'

import type { Ratio } from '../bench/ratio.ts'
import { buildIfStale } from './build.ts'
import { ensureChromium } from './chromium.ts'
import { root } from './run.ts'

// Runs the benchmarks, or those whose file names hold one of the given words, one after another.

await ensureChromium()
await buildIfStale()

const words = process.argv.slice(2)
const files = globSync('bench/**/*.bench.ts', { cwd: root }).sort()
/**
 * No words choose everything; with several, one match is enough.
 */
const chosen = files.filter((name) => words.length === 0 || words.some((word) => name.includes(word)))
if (chosen.length === 0) process.stderr.write(`There are only these benchmarks: ${files.join(', ')}.\n`)
for (const file of chosen) {
  const { measure } = (await import(join(root, file))) as { measure: () => Promise<Ratio[]> }
  for (const ratio of await measure()) process.stdout.write(`${line(ratio)}\n`)
}

function line({ name, ours, base, aim }: Ratio): string {
  const ratio = ours / base
  // With ours 3, base 2 and aim 1.2 the ratio is 1.50 and the verdict "over 1.2"; a ratio equal to
  // the aim is still within it, and without an aim there is no verdict.
  const verdict = aim === undefined ? '' : ratio <= aim ? `within ${aim}` : `over ${aim}`
  return `${name.padEnd(64)} ${ratio.toFixed(2).padStart(8)}  ${verdict}`
}
