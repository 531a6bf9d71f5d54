import type { DraftMetadata, DraftStatus, DraftView } from '#contract/drafts/draft.ts'
import type { Page } from '#contract/common/page.ts'

/** The body of a send that waits for the person; its schema belongs beside the repository. */
export interface DraftPayload {
  args: Record<string, unknown>
  content: string
  contentField: string | null
  snapshotDigest: string
  definitionDigest: string
  targetDigest: string
  capabilityId?: string
  capabilityImpl?: string
  groupId?: string
  calendarPresentation?: { timeZone: string; name?: string }
  origin?: { callDigest: string; [fact: string]: string }
}

/** Sends on their way from the Bot over the person's decision to the outcome; each step is taken at most once. */
export interface DraftsRepo {
  create(approvalId: string, metadata: DraftMetadata, payload: DraftPayload): void
  get(approvalId: string): { view: DraftView; payload: DraftPayload } | undefined
  status(approvalId: string, topicId: string): { status: DraftStatus } | undefined
  list(page?: Page & { botId?: string }): DraftView[]
  expired(): string[]
  byCall(runId: string, toolCallId: string): string | undefined
  byOperation(runId: string, callDigest: string): string | undefined
  /** Whether a send of the run to this target may have gone out. */
  uncertainTarget(runId: string, connectorId: string, tool: string, targetDigest: string): boolean
  claim(approvalId: string, action: 'send' | 'discard', content: string, contentDigest: string, edited: boolean): void
  /** Must be on the disk before anything is sent. */
  beginDispatch(approvalId: string): void
  finish(approvalId: string, status: DraftStatus): void
  recover(): void
  scope(approvalId: string): { runId: string; conversationId: string } | undefined
}
