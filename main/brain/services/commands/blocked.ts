import { randomUUID } from 'node:crypto'

import { dropOldest } from '#platform/base/dropOldest.ts'

import type { Brain } from '../../brain.ts'
import { services as noticesOf } from '../notices/index.ts'
import type { CommandOrigin } from './command.ts'

const MAX_REMEMBERED = 500
const READ_ONLY = /Read-only file system|EROFS/i
/** Whoever meets these in the sandbox may have met the sandbox. What it hides is as good as missing. */
const SIGNS = /\/\S+: (?:No such file or directory|Directory nonexistent)|ENOENT.*'\/|Read-only file system|EROFS|Operation not permitted|EPERM|not open to commands here|Could not resolve host|Temporary failure in name resolution|EAI_AGAIN|Network is unreachable|ENETUNREACH/i

/** Commands that the sandbox seems to have stopped, by topic. */
export class BlockedCommands {
  readonly #brain: Brain
  readonly #known = new Set<string>()

  constructor(brain: Brain) {
    this.#brain = brain
  }

  has({ conversationId }: Pick<CommandOrigin, 'conversationId'>, line: string): boolean {
    return this.#known.has(JSON.stringify([conversationId, line]))
  }

  /**
   * Judges a command that failed by what it said, and tells the person where it could not write. The answer is whether they
   * can be asked to let it run without the sandbox.
   */
  judge(origin: CommandOrigin, line: string, output: string): boolean {
    if (!SIGNS.test(output)) return false
    this.#known.add(JSON.stringify([origin.conversationId, line]))
    dropOldest(this.#known, MAX_REMEMBERED)
    const target = blockedPath(output)
    if (target !== undefined) this.#tell(origin, target)
    return !this.#brain.store.settings.get().strictSandbox
  }

  #tell({ conversationId, botId, runId, toolCallId }: CommandOrigin, target: string): void {
    noticesOf(this.#brain).tell({
      id: randomUUID(), conversationId, botId, runId, createdAt: new Date().toISOString(), kind: 'agent_warning',
      text: `${target} can't be changed by commands here. / 此处的命令不能修改 ${target}。`.slice(0, 300),
      sandbox: { toolCallId, kind: 'outside_write', rule: 'outside_write', target: target.slice(0, 256) },
    })
  }
}

/** The file or folder that a program names when it could not write there. */
export function blockedPath(output: string): string | undefined {
  const line = output.split('\n').find((each) => READ_ONLY.test(each))
  return line && /(?:^|[\s'"‘“(])(\/[^\s'"’”:),]+)/.exec(line)?.[1]
}
