import type { CommandAnalysis } from '#platform/commandLine/analyze.ts'

import type { ActOf, Circumstances } from './act.types.ts'

/**
 * How a command comes to run outside the sandbox, or why it must not; nothing for one that runs in it. The person is asked each
 * time: what a command does there depends on files that Bots can change, so nobody could allow it for good.
 */
export function outsideCase({ analysis, outside }: Pick<ActOf<'command'>, 'analysis' | 'outside'>, { isolation, exceptions }: Pick<Circumstances, 'isolation' | 'exceptions'>) {
  if (!isolation.available) return undefined
  const words = wordsOf(analysis)
  if (exceptions.commands.some((pattern) => pattern.split(' ').every((word, index) => word === words[index]))) return 'outsideCommand'
  if (!outside) return undefined
  if (exceptions.isStrict) return 'outsideStrict'
  return outside.wasStopped ? 'outsideOnce' : 'outsideNoBlock'
}

/** Only a line that is one program with its arguments can be named. */
const wordsOf = ({ literalCommand, fileRedirect }: CommandAnalysis): readonly string[] =>
  literalCommand && !fileRedirect ? [literalCommand.program, ...literalCommand.args] : []
