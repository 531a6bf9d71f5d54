/*
 * Describes generated images, the actors that ask for them and the receipts of saved files,
 * together with the calls that connect them. The id of the source run ties these together: a
 * capture is stored under it, and later calls name it to mark, resolve, link or claim. These are
 * types alone, so nothing here checks a value at run time.
 */
import type { Attachment } from '#contract/attachments/attachment.ts'
import type { Message } from '#contract/chat/message.ts'
import type { WorkspaceSnapshot } from '#contract/execution/workspace.ts'
import type { ImageMode } from '#contract/images/model.ts'

/** Where images came from and may be saved; the strict schemas of these records belong beside the repository. */
export interface ImageArtifactTarget {
  source: {
    botId: string
    runId: string
    messageId: string
    conversationId: string
    groupId?: string
    threadId?: string
    taskId?: string
    cycleId?: string
    routineRunId?: string
    routineSource?: 'routine' | 'trial'
    /**
     * Being unknown, this has to be narrowed or parsed before its members can be read.
     */
    routineWorkplace?: unknown
    language: 'zh' | 'en'
  }
  cwd: string
  boundary: WorkspaceSnapshot
}
export interface ImageArtifactModel {
  provider: string
  id: string
  recipient: string
  mode: ImageMode
  botModel?: { provider: string; id: string }
}
export interface ImageArtifact {
  target: ImageArtifactTarget
  model: ImageArtifactModel
  createdAt: string
  /**
   * Absence is the sign that the generation hasn't succeeded.
   */
  generatedAt?: string
}
export interface ImageActor {
  botId: string
  conversationId: string
  runId?: string
  groupId?: string
  threadId?: string
}
export interface ImageReceipt {
  path: string
  identityKey: string
  sha256: string
  bytes: number
  /**
   * Device and inode numbers are strings here, so they have to be compared as text.
   */
  device: string
  inode: string
  parentDevice: string
  parentInode: string
}

/** Generated images, who may use them again, and where they were saved. */
export interface ImageArtifactsRepo {
  capture(target: ImageArtifactTarget, model: ImageArtifactModel): ImageArtifact
  get(sourceRunId: string): ImageArtifact | undefined
  releaseUncommitted(sourceRunId: string): void
  markGenerated(sourceRunId: string): void
  resolveSource(
    sourceRunId: string,
    actor: ImageActor,
    attachmentIds?: string[],
  ): { artifact: ImageArtifact; message: Message; attachments: Attachment[] }
  deliveryAliases(sourceRunId: string, before?: string, limit?: number): Message[]
  link(sourceRunId: string, targetMessageId: string, attachmentIds?: string[]): void
  /**
   * False is an ordinary answer, which a caller must check before saving.
   */
  tryClaim(sourceRunId: string, operationRunId: string): boolean
  release(sourceRunId: string, operationRunId: string): void
  receiptGet(key: string): ImageReceipt | undefined
  receiptPut(key: string, receipt: ImageReceipt): void
  receiptIdentity(key: string): {
    sourceRunId: string
    attachmentId: string
    path: string
    identityKey: string
    /**
     * Optional, so a caller must handle an identity that has no folder.
     */
    parent?: WorkspaceSnapshot['roots'][number]
  }
}
