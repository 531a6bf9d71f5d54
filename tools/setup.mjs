// Installs the packages if need be, then runs one of the tools on the Node.js that came with them:
//   node tools/setup.mjs TOOL [arguments]
// It starts on whichever Node.js the machine has, before anything is installed, so it is plain JavaScript.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = dirname(dirname(fileURLToPath(import.meta.url)))
const [tool, ...toolArguments] = process.argv.slice(2)

const lock = readFileSync(join(root, 'package-lock.json'), 'utf8')
const installed = join(root, 'node_modules', '.installed-lock.json')
if (!existsSync(installed) || readFileSync(installed, 'utf8') !== lock) {
  // The packages run on the Node.js that comes with them, so warnings about the machine's own would only alarm.
  run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'])
  writeFileSync(installed, lock)
}

run(join('node_modules', '.bin', 'node'), [join('tools', `${tool}.ts`), ...toolArguments])

function run(command, commandArguments) {
  // On Windows both commands are scripts, which only a shell runs.
  const { error, status } = spawnSync(command, commandArguments, { cwd: root, stdio: 'inherit', shell: process.platform === 'win32' })
  if (error) console.error(`${command} cannot be run: ${error.message}`)
  if (status !== 0) process.exit(status ?? 1)
}
