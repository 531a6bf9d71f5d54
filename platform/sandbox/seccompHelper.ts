import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'

/**
 * The program that takes from a command, and from all that it starts, the right to open local sockets, through which it
 * would reach services that run outside of its sandbox.
 */
export function seccompHelper(): string | undefined {
  const library = dirname(createRequire(import.meta.url).resolve('@anthropic-ai/sandbox-runtime/package.json'))
  const file = join(library, 'vendor', 'seccomp', process.arch, 'apply-seccomp')
  return existsSync(file) ? file : undefined
}
