/*
 * Bundles load.ts into a temporary folder and runs the result in a fresh process for each sample,
 * so that no module stays loaded between two samples. Each process is timed from start to exit and
 * prints its resident memory, which is collected on the side. Times and memory are both held
 * against a process that loads nothing.
 */
import { execFile } from 'node:child_process'
import { join } from 'node:path'
import { promisify } from 'node:util'

import { build } from 'vite'

import { createDataFolder } from '../../test/owner.ts'
import { lazyTables } from '../../tools/lazyTables.ts'
import { pureSchemas } from '../../tools/pureSchemas.ts'
import { median, type Ratio, sideBySide, timed } from '../ratio.ts'

const rounds = 15

/** What the whole contract adds to the start of each process: joined, as it is there, and with every schema made. */
export async function measure(): Promise<Ratio[]> {
  await using folder = await createDataFolder()
  // The entry needs a fixed name, because the processes below are started by that path.
  await build({
    configFile: false,
    logLevel: 'warn',
    plugins: [lazyTables, pureSchemas],
    ssr: { noExternal: true, target: 'node' },
    build: {
      ssr: join(import.meta.dirname, 'load.ts'),
      outDir: folder.path,
      emptyOutDir: false,
      target: 'node24',
      minify: false,
      rolldownOptions: { output: { entryFileNames: 'load.mjs', chunkFileNames: '[name].mjs' } },
    },
  })
  const bytes: Record<string, number[]> = {}
  const load = (what: 'nothing' | 'joined' | 'schemas') => () => timed(async () => {
    const { stdout } = await promisify(execFile)(process.execPath, [join(folder.path, 'load.mjs'), what])
    ;(bytes[what] ??= []).push(Number(stdout))
  })
  const joined = await sideBySide(rounds, load('joined'), load('nothing'))
  const made = await sideBySide(rounds, load('schemas'), load('nothing'))
  // Call it only after both series. Unlike the times, these lists keep the warm-up round: 16
  // readings each for "joined" and "schemas", and 32 for "nothing", which is the base of both
  // series.
  const memory = (what: string): number => median(bytes[what] ?? [])
  return [
    { name: 'A process that joins the whole contract / an empty one', ...joined, aim: 1.5 },
    { name: 'The same with every schema made / an empty one', ...made },
    { name: 'Memory: the joined contract / an empty process', ours: memory('joined'), base: memory('nothing'), aim: 1.5 },
    { name: 'Memory: every schema made / an empty process', ours: memory('schemas'), base: memory('nothing') },
  ]
}
