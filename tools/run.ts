import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { dirname, join } from 'node:path'

export const root = dirname(import.meta.dirname)

/** Runs a command to its end in the project's folder; a Node.js script of a package runs on this Node.js. */
export async function run(command: string, commandArguments: readonly string[]): Promise<void> {
  const child = spawn(command, commandArguments, { cwd: root, stdio: 'inherit' })
  const [code] = await once(child, 'exit')
  if (code !== 0) throw new Error(`${command} ended with ${String(code)}`)
}

export const packageScript = (...path: string[]): string => join(root, 'node_modules', ...path)
