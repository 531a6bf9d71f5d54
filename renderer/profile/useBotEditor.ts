import type { Bot, BotPatch } from '#contract/bots/bot.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { useWorkspaceSource } from '../base/workspace.ts'
import { actionError } from '../common/actionError.ts'
import { useT } from '../kit/texts.ts'

/** Saves one change of a Bot, and gives what to say when it was not kept. */
export type SaveBot = (patch: BotPatch & { expectedNorms?: string }) => Promise<string | undefined>

/** The whole window shows a Bot as the workspace knows it, so a change has arrived only when that was read again. */
export function useBotEditor({ id: botId }: Bot): SaveBot {
  const t = useT()
  const { peer } = useRpc()
  const { refresh } = useWorkspaceSource()
  return async (patch) => {
    try {
      await requirePeer(peer).call('bots.update', { botId, ...patch })
    } catch (error) {
      return t(problemOf(error), { name: patch.name ?? '' })
    }
    await refresh()
    return undefined
  }
}

const problemOf = (error: unknown): TextKey =>
  error instanceof RpcError && error.code === RpcErrorCodes.botNameTaken ? 'workspace.nameTaken' : actionError(error)
