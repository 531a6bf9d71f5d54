import type { CommandAnalysis } from '#platform/commandLine/analyze.ts'

import type { ActOf, Circumstances } from './act.types.ts'

/**
 * How a command comes to run outside the sandbox, or why it must not; nothing for one that runs in it. The person is asked each
 * time, unless they said of this very command that it may always run like this.
 */
export function outsideCase({ analysis, root, outside }: Pick<ActOf<'command'>, 'analysis' | 'root' | 'outside'>, { isolation, exceptions }: Pick<Circumstances, 'isolation' | 'exceptions'>) {
  if (!isolation.available) return undefined
  const words = wordsOf(analysis)
  const line = words.join(' ')
  const isAllowed = exceptions.direct.some(({ pattern, folder, source }) => pattern === line && folder === root && !(source === 'user' && exceptions.isStrict))
  if (isAllowed) return 'outsideAllowed'
  if (exceptions.commands.some((pattern) => pattern.split(' ').every((word, index) => word === words[index]))) return 'outsideCommand'
  if (!outside) return undefined
  if (exceptions.isStrict) return 'outsideStrict'
  return outside.wasStopped ? 'outsideOnce' : 'outsideNoBlock'
}

/** Only a line that is one program with its arguments can be named. */
const wordsOf = ({ literalCommand, fileRedirect }: CommandAnalysis): readonly string[] =>
  literalCommand && !fileRedirect ? [literalCommand.program, ...literalCommand.args] : []

const MAX_LINE = 256
/** What these do is written in files, which Bots can change. */
const RUNS_FILES = /^(?:(?:ba|da|z|k|c|tc|fi)?sh|busybox|env|xargs|nohup|time|timeout|nice|watch|script|strace|gdb|systemd-run|find|source|python[\d.]*|pip[\d.]*|pipx|uv|uvx|poetry|node(?:js)?|deno|bun|bunx|npm|npx|pnpm|yarn|corepack|ruby[\d.]*|bundle|rake|gem|perl[\d.]*|php[\d.]*|composer|lua[\d.]*|java|gradle|mvn|ant|make|gmake|cmake|ninja|cargo|go|dotnet|swift|xcodebuild|just|task|tox|pytest|jest|vite|tsx|tsc|git|awk|sed|vim?|ssh|docker(?:-compose)?|podman)$/

/** What the person could allow to run without the sandbox for good: just this line, of a program that Bots can't change. */
export function directRunOf({ analysis, root, removesRoot }: ActOf<'command'>): { folder: string; program: string } | undefined {
  const words = wordsOf(analysis)
  const line = words.join(' ')
  const isPlain = words.every((word) => /^\S+$/.test(word)) && line.length <= MAX_LINE && !analysis.incomplete && analysis.warnings.length === 0 && !removesRoot
  return root === undefined || !isPlain || analysis.programs.some((each) => each.includes('/') || RUNS_FILES.test(each)) ? undefined : { folder: root, program: line }
}
