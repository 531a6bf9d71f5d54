import type { ChangesTarget } from '#contract/changes/target.ts'

/** One file between two versions, as the brain is asked for it. */
export interface FileVersions extends Pick<ChangesTarget, 'conversationKey' | 'topicId'> {
  path: string
  scope: 'turn'
  runId: string
}
