/*
 * Moves one note into a trash, after `find` has read it against the version that the request
 * expects. The system's trash is tried first; if it rejects and there is a fallback, the note is
 * looked up again and must still be the same file before the fallback gets it. Failures come out
 * as RpcError, but an abort comes out as the signal's own reason.
 */
import type { HostMethods } from '#contract/host/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Params } from '#contract/rpc/tables.ts'
import { ExecError } from '#platform/base/execError.ts'
import { type MarkdownNote, readMarkdownNote } from '#platform/files/markdownNote.ts'

export interface NoteMover {
  /** The system's own trash. */
  readonly trash: (path: string) => Promise<void>
  /** Where the system may have none, one that other programs find too. */
  readonly fallback: ((path: string) => Promise<void>) | undefined
  readonly signal: AbortSignal
}

type Request = Params<HostMethods, 'host.knowledge.trashNote'>

/** Moves a note to where the person can bring it back from, if it is still the one that was read. */
export async function trashKnowledgeNote(request: Request, { trash, fallback, signal }: NoteMover): Promise<{ trashed: true }> {
  const note = await find(request, signal)
  signal.throwIfAborted()
  try {
    await trash(note.path).catch(async (error: unknown) => {
      if (!fallback) throw error
      signal.throwIfAborted()
      // During the failed attempt the path may have come to hold another file. Equal device and
      // inode numbers show that it is still the one found first.
      const still = await find(request, signal)
      if (still.stats.dev !== note.stats.dev || still.stats.ino !== note.stats.ino) throw conflict()
      await fallback(still.path)
    })
  } catch (error) {
    // An abort must not pass for an unavailable trash. A conflict from the second lookup keeps its
    // own code.
    signal.throwIfAborted()
    throw error instanceof RpcError ? error : new RpcError(RpcErrorCodes.unsupported, 'knowledge_trash_unavailable')
  }
  return { trashed: true }
}

async function find({ vault, relativePath, expectedVersion }: Request, signal: AbortSignal): Promise<MarkdownNote> {
  try {
    const note = await readMarkdownNote(vault, relativePath, expectedVersion, signal)
    if (note) return note
  } catch (error) {
    signal.throwIfAborted()
    // A changed file leaves the try and ends in the same conflict as a note that wasn't found.
    const isConflict = error instanceof ExecError && error.code === 'file_conflict'
    if (!isConflict) throw new RpcError(RpcErrorCodes.invalidParams, 'knowledge_path_invalid')
  }
  throw conflict()
}

const conflict = (): RpcError => new RpcError(RpcErrorCodes.invalidParams, 'knowledge_conflict')
