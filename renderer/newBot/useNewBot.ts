/*
 * Holds the draft of a new Bot and sends it off. The texts, the look and the model choice are
 * separate pieces of state, and what the person hasn't chosen falls back to the default model of
 * the settings. Creating goes through run, which supplies busy and error; after that the workspace
 * is refreshed and only then the chat is opened.
 */
import { useState } from 'react'

import type { ThinkingLevel } from '#contract/providers/modelReference.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { useNavigation } from '../base/navigation.ts'
import { requirePeer, useRpc } from '../base/rpc.ts'
import { useSettings } from '../base/settings.ts'
import { useWorkspace, useWorkspaceSource } from '../base/workspace.ts'
import { creationError } from '../common/actionError.ts'
import { modelKey } from '../common/modelKey.ts'
import { normalizedThinking } from '../common/thinkingLevel.ts'
import { useAction } from '../common/useAction.ts'
import { useCatalog } from '../common/useCatalog.ts'
import { rollAppearance } from './rollAppearance.ts'

const CREATE_MS = 120_000

const empty = { description: '', name: '', persona: '', norms: '' }

/** A Bot that is being described, until it is made. */
export function useNewBot() {
  const { peer } = useRpc()
  const { settings } = useSettings()
  const { navigate } = useNavigation()
  const { refresh } = useWorkspaceSource()
  const bots = useWorkspace((workspace) => workspace.bots)
  const catalog = useCatalog()
  const { busy, error, run } = useAction()
  const [texts, setTexts] = useState(empty)
  // Rolled once for the first render, against the Bots known by then. A later change of the list
  // doesn't alter the look.
  const [appearance, setAppearance] = useState(() => rollAppearance(bots))
  const [choice, setChoice] = useState<{ model?: string; thinking?: ThinkingLevel }>({})

  const preset = settings?.defaultModel
  const model = choice.model ?? (preset ? modelKey(preset) : '')
  // Stays undefined while the catalog doesn't hold the model, for instance where the key is ''
  // because there is neither a choice nor a default. Then create does nothing.
  const selected = catalog.models.find((candidate) => modelKey(candidate) === model)
  // Only an undefined thinkingPreference falls back to thinkingLevel. A null is a setting of its
  // own and is kept, and the call then leaves thinkingLevel out.
  const preference = choice.thinking ?? (preset?.thinkingPreference === undefined ? preset?.thinkingLevel : preset.thinkingPreference) ?? null
  const isUncertain = error === 'workspace.createUncertain'

  const create = async (): Promise<void> => {
    const [description, name, systemPrompt, norms] = [texts.description, texts.name, texts.persona, texts.norms].map((text) => text.trim())
    // The texts are trimmed by now, so a description of mere spaces counts as empty. After an
    // uncertain outcome a second attempt could make a second Bot.
    if (!description || !selected || isUncertain) return
    const bot = await run(
      () =>
        requirePeer(peer).call(
          'bots.create',
          {
            description,
            ...(name && { name }),
            ...(systemPrompt && { systemPrompt }),
            ...(norms && { norms }),
            category: 'chat',
            avatarShape: appearance.shape,
            avatarColor: appearance.color,
            model: { provider: selected.provider, id: selected.id },
            ...(preference && { thinkingLevel: preference }),
          },
          { timeoutMs: CREATE_MS },
        ),
      problemOf,
    )
    if (!bot) return
    // Its conversation needs it to be known.
    await refresh()
    navigate({ name: 'chat', botId: bot.id })
  }
  return {
    ...texts,
    write: (change: Partial<typeof empty>) => setTexts((now) => ({ ...now, ...change })),
    appearance,
    // Passes the present look along, so that each roll visibly changes it.
    reroll: () => setAppearance((current) => rollAppearance(bots, current)),
    catalog,
    model,
    selected,
    thinking: selected && normalizedThinking(selected, preference),
    choose: (next: typeof choice) => setChoice((now) => ({ ...now, ...next })),
    busy,
    error,
    isUncertain,
    refresh,
    create,
  }
}

/**
 * A taken name gets its own text, since the person can mend that; other errors go to the common
 * mapping.
 */
const problemOf = (error: unknown): TextKey =>
  error instanceof RpcError && error.code === RpcErrorCodes.botNameTaken ? 'builtin.custom.nameTaken' : creationError(error)
