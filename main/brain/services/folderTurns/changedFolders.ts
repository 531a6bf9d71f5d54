/*
 * Works out which writable folders a tool call may change, going by what the tool's policy says
 * the call wants. A command that does more than read counts for all of them, a file write only for
 * the folders that hold its target.
 */
import { homedir } from 'node:os'
import { resolve } from 'node:path'

import { isInside } from '#platform/base/isInside.ts'
import { realTarget } from '#platform/base/realTarget.ts'
import { analyzeCommand } from '#platform/commandLine/analyze.ts'

import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { workplaceOf } from '../../tools/workplace.ts'

/** The working folders, by their real paths, in which a call may change something. */
export async function changedFolders(brain: Brain, run: RunContext, { name, input }: { readonly name: string; readonly input: unknown }): Promise<readonly string[]> {
  const { policy, schema } = brain.tools[name] ?? {}
  if (!policy?.wants || !schema || !['write_file', 'run_command'].includes(policy.category)) return []
  const { writes = [], command } = await policy.wants(schema.parse(input), brain, run)
  const { primary, writable } = workplaceOf(brain, run.request)
  const folders = await Promise.all(writable.map(realTarget))
  if (command) {
    const { readonly: changesNothing } = await analyzeCommand(command.line, { cwd: resolve(primary, command.cwd ?? '.'), home: homedir() })
    return changesNothing ? [] : folders
  }
  // Relative paths start at the primary folder: with `/p` as primary, `a.txt` becomes `/p/a.txt`.
  // Both sides are real paths, so a link into a folder still matches it.
  const paths = await Promise.all(writes.map((path) => realTarget(resolve(primary, path))))
  return folders.filter((folder) => paths.some((path) => isInside(folder, path)))
}
