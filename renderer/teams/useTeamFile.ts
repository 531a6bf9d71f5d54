/*
 * Takes a team file from the choice to the finished Bots. choose fetches a preview, create imports
 * it by its previewId and then opens a chat, and leave drops it. Choosing and creating go through
 * run, each with its own function that turns a failure into a text key.
 */
import { useState } from 'react'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { TeamPreview } from '#contract/teams/methods.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { useNavigation } from '../base/navigation.ts'
import { requirePeer, useRpc } from '../base/rpc.ts'
import { useWorkspaceSource } from '../base/workspace.ts'
import { creationError } from '../common/actionError.ts'
import { useAction } from '../common/useAction.ts'

/** A file with Bots in it, from the moment that the person chooses it until they are made. */
export function useTeamFile() {
  const { peer } = useRpc()
  const { navigate } = useNavigation()
  const { refresh } = useWorkspaceSource()
  const { busy, error, setError, run } = useAction()
  const [preview, setPreview] = useState<TeamPreview>()

  const choose = async (): Promise<void> => {
    // When nothing comes back, the preview from before stays.
    const chosen = await run((signal) => requirePeer(peer).call('teams.pickFile', undefined, { signal }), unreadable)
    if (chosen) setPreview(chosen)
  }
  const create = async (): Promise<void> => {
    if (!preview) return
    const made = await run(() => requirePeer(peer).call('teams.import', { previewId: preview.previewId }), notMade)
    // On failure the preview is kept, and nothing is refreshed or opened.
    if (!made) return
    // Their conversations need them to be known.
    await refresh()
    // Takes the first group and the first Bot. A group goes before a Bot: with one group and three
    // Bots the group's chat opens. If both lists are empty, the chat opens without an id.
    const [[groupId], [botId]] = [made.groupIds, made.botIds]
    navigate({ name: 'chat', ...(groupId ? { groupId } : botId && { botId }) })
  }
  const leave = (): void => {
    // Sent without waiting and with its failure ignored, so that leaving also works without a
    // connection.
    if (preview) peer?.call('teams.cancel', { previewId: preview.previewId }).catch(() => {})
    setPreview(undefined)
    setError(undefined)
  }
  return { preview, busy, error, choose, create, leave }
}

/**
 * Only the busy code has a text of its own; any other failure is put down to the file.
 */
const unreadable = (error: unknown): TextKey => (error instanceof RpcError && error.code === RpcErrorCodes.busy ? 'teams.busy' : 'teams.unreadable')
/**
 * An expired preview is known by its message, not by its code; the rest goes to creationError.
 */
const notMade = (error: unknown): TextKey => (error instanceof RpcError && error.message === 'team_preview_expired' ? 'teams.expired' : creationError(error))
