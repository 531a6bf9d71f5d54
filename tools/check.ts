import { ensureChromium } from './chromium.ts'
import { ensureCommandPrograms } from './commandPrograms.ts'
import { generate } from './generate.ts'
import { packageScript, root, run } from './run.ts'

/** The checks by name, in the order in which a fault is cheapest to find. Names given as arguments choose some of them. */
const checks = {
  lint: () => run(process.execPath, [packageScript('oxlint', 'bin', 'oxlint'), '--type-aware', '.']),
  typecheck: async () => {
    const tsc = packageScript('typescript', 'bin', 'tsc')
    // What was checked before is kept among the packages, so that the next check only reads what changed.
    const keptIn = (folder: string): string => packageScript('.cache', 'typecheck', `${folder === '.' ? 'processes' : folder}.json`)
    await Promise.all(['.', 'renderer', 'bridges'].map((folder) =>
      run(process.execPath, [tsc, '-p', `${root}/${folder}`, '--incremental', '--tsBuildInfoFile', keptIn(folder)])))
  },
  tests: async () => {
    await ensureChromium()
    await ensureCommandPrograms()
    await run(process.execPath, [packageScript('vitest', 'vitest.mjs'), 'run', ...testArguments])
  },
}

const names = Object.keys(checks) as (keyof typeof checks)[]
const chosen = names.filter((name) => process.argv.includes(name))
const testArguments = process.argv.slice(2).filter((argument) => !names.some((name) => name === argument))

// The linter reads types too, so the generated ones come before everything.
generate()
try {
  for (const name of chosen.length > 0 ? chosen : names) await checks[name]()
} catch (error) {
  process.stderr.write(`${error instanceof Error ? error.message : String(error)}\n`)
  process.exitCode = 1
}
