/*
 * Gets Chromium, the command programs and the build ready in turn, then runs the program with the
 * same arguments and passes on its exit code, or 1 if a signal ended it.
 */
import { spawn } from 'node:child_process'
import { join } from 'node:path'

import { buildIfStale } from './build.ts'
import { ensureChromium } from './chromium.ts'
import { ensureCommandPrograms } from './commandPrograms.ts'
import { root } from './run.ts'

await ensureChromium()
await ensureCommandPrograms()
await buildIfStale()

const program = spawn(join(root, 'bin', 'veskbot'), process.argv.slice(2), { stdio: 'inherit' })
process.once('SIGINT', () => program.kill('SIGTERM'))
program.once('exit', (code) => process.exit(code ?? 1))
