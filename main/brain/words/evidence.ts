/*
 * Words the answers a model gets when it names finished commands as proof of its claims: ids that
 * don't fit, how many records were kept, and which commands it may name. Each command is listed
 * with its id, because that is what toolRecordIds takes.
 */
import type { StoredToolCall } from '#store/messages/toolCallRow.ts'

/** What models read when they point to what backs their claims. */
export const evidence = {
  unknown: (ids: readonly string[]): string => `These are no finished commands or reviews of yours in this conversation: ${ids.join(', ')}. Call without any references to see which there are.`,
  recorded: (count: number): string => `${count} ${count === 1 ? 'record' : 'records'} kept for the person.`,
  available: (commands: readonly StoredToolCall[]): string =>
    commands.length === 0
      ? 'No command has ended in this turn, so there is nothing to point to. Say under "unverified" what you could not check.'
      : `You can point to these commands in toolRecordIds:\n${commands.map(({ id, summary, exitCode }) => `- ${id}: ${summary} (${exitCode === null ? 'no exit code' : `exit code ${exitCode}`})`).join('\n')}`,
}
