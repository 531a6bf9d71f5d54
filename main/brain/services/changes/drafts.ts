/*
 * Drafts a commit message for chosen files with a side model of the Bot. `draftMessage` resolves
 * the model while `describe` gathers a diff against HEAD and the beginnings of new files; that
 * text is redacted, streamed to the model, and the answer checked against the schema before it is
 * returned. One combined signal ends both the Git work and the model's stream.
 */
import { GeneratedCommitMessageSchema } from '#contract/changes/writeMethods.ts'
import { ExecError } from '#platform/base/execError.ts'
import { git } from '#platform/git/git.ts'
import { userText } from '#platform/models/message.ts'

import type { Brain } from '../../brain.ts'
import { chooseSideModel, isUsable, resolveModel } from '../../engine/runModel.ts'
import { commitMessage } from '../../words/commit.ts'
import { gitIn, type RepositoryCheckout } from './checkout.ts'
import type { GitVersions } from './gitVersions.ts'
import { refuse } from './refuse.ts'

/** What the model reads of the changes, and of one new file. */
const MAX_SHOWN = 60_000
const MAX_NEW_FILE = 3000
const MAX_NEW_FILES = 20
const MAX_NAMED = 500
const DRAFT_MS = 60_000

export interface Draft {
  readonly botId: string
  readonly topicId: string | undefined
  readonly paths: readonly string[]
}

/** Has the Bot's model say in a commit's form what the files' changes do. */
export async function draftMessage(brain: Brain, versions: GitVersions, checkout: RepositoryCheckout, { botId, topicId, paths }: Draft, signal: AbortSignal): Promise<string> {
  const bot = brain.store.bots.get(botId)
  const choice = bot && chooseSideModel(brain, bot, topicId)
  if (!isUsable(brain, choice)) return refuse('changes_draft_unavailable')
  // Gathering the changes and streaming the answer share these 60 seconds, so a slow diff leaves
  // the model less time.
  const ending = AbortSignal.any([signal, brain.stopping, AbortSignal.timeout(DRAFT_MS)])
  const [{ provider, id: model }, changes, { streamModel }] = await Promise.all([
    resolveModel(brain, choice), describe(versions, checkout, paths, ending), import('#platform/models/stream.ts'),
  ])
  let text = ''
  try {
    const messages = [{ role: 'system' as const, text: commitMessage }, userText(brain.redactor.redact(changes))]
    for await (const piece of streamModel({ provider, model, messages, signal: ending })) if (piece.type === 'text') text += piece.text
  } catch (error) {
    // The caller's own cancellation goes on as an abort; a timeout, a stopping brain or a failing
    // model becomes a refusal instead.
    signal.throwIfAborted()
    return refuse('changes_draft_unavailable', error)
  }
  const message = GeneratedCommitMessageSchema.safeParse(withoutFence(text.trim()))
  return message.success ? message.data : refuse('changes_draft_invalid')
}

async function describe(versions: GitVersions, checkout: RepositoryCheckout, paths: readonly string[], signal: AbortSignal): Promise<string> {
  const options = { ...gitIn(checkout, signal), maxBytes: MAX_SHOWN }
  const named = paths.slice(0, MAX_NAMED)
  const tracked = await git(['diff', '--no-renames', 'HEAD', '--', ...named.map((path) => `:(literal)${path}`)], options)
  // Output cut at the limit is still used. A non-zero exit code passes too: before the first
  // commit there is no HEAD, so stdout is empty and the named paths are read as new files.
  if (tracked.exitCode === null && !tracked.truncated) throw new ExecError('command_failed')
  const shown = new Set(Array.from(tracked.stdout.matchAll(/^diff --git a\/.+ b\/(.+)$/gm), ([, path]) => path))
  const others = await Promise.all(named.filter((path) => !shown.has(path)).slice(0, MAX_NEW_FILES).map(async (path) => {
    const file = await versions.read(checkout, { path, commit: undefined }, 'after', signal)
    // A NUL byte within the first 3000 bytes marks a file as binary, and then only its name
    // reaches the model.
    const beginning = file?.bytes?.subarray(0, MAX_NEW_FILE)
    return beginning && !beginning.includes(0) ? `New file ${path}:\n${beginning.toString()}` : undefined
  }))
  // Names come first because the cut takes from the end: after 2,000 characters of names and
  // 57,000 of diff, less than 1,000 is left for new files.
  return [`Files:\n${named.join('\n')}`, tracked.stdout, ...others].filter(Boolean).join('\n\n').slice(0, MAX_SHOWN)
}

/** Some models put everything into one. */
const withoutFence = (text: string): string => /^```\w*\n([^]*)\n```$/.exec(text)?.[1]?.trim() ?? text
