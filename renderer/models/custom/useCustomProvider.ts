/*
 * Holds the draft of a custom provider and carries out saving and model fetching over RPC. Edits
 * merge into the draft; save and fetchModels turn it into a checked record or connection first, so
 * bad input fails before a request goes out. Both run through one shared task, which carries their
 * busy state, errors and success text to the form. Alongside, the model names in the draft are
 * looked up after a short pause, to provide hints.
 */
import { useEffect, useState } from 'react'

import type { CustomModel, CustomModelCapabilities, CustomProviderInfo } from '#contract/providers/customProvider.ts'
import { RpcError } from '#contract/rpc/errors.ts'

import { type BrainPeer, requirePeer, useRpc } from '../../base/rpc.ts'
import { failureCode, runErrorText } from '../../common/failureText.ts'
import { SetupError, type Task, useTask } from '../../common/useTask.ts'
import { useT } from '../../kit/texts.ts'
import { setupErrorOf } from '../setupErrorOf.ts'
import { beginDraft, connectionOf, type Draft, type DraftModel, isSameServer, modelRow, providerOf } from './draft.ts'

/** Typing a name asks for nothing until it rests. */
const SETTLE_MS = 250

export interface CustomProviderEditor {
  draft: Draft
  change: (change: Partial<Draft>) => void
  saved: CustomProviderInfo | undefined
  /** What is known of each model, by its name. */
  capabilities: ReadonlyMap<string, CustomModelCapabilities>
  task: Task
  save: () => void
  fetchModels: () => void
}

/** Holds a service of the person's own while they edit it. Nothing is saved until they say so. */
export function useCustomProvider(id: string, saved: CustomProviderInfo | undefined, onSaved: () => void): CustomProviderEditor {
  const t = useT()
  const { peer } = useRpc()
  const task = useTask(id)
  // Filled at the first render only. When saved changes after a save, the draft stays as the
  // person left it.
  const [draft, setDraft] = useState(() => beginDraft(id, saved))
  const capabilities = useCapabilities(draft)
  // Merges into the latest draft, not the rendered one, because save and fetchModels call it after
  // awaiting.
  const change = (part: Partial<Draft>): void => setDraft((now) => ({ ...now, ...part }))
  // The peer is obtained inside the try, so a failure there is converted by setupErrorOf just like
  // a failed call or check.
  const attempt = (action: (brain: BrainPeer) => Promise<void>): void =>
    void task.run(async () => {
      try {
        await action(requirePeer(peer))
      } catch (error) {
        throw setupErrorOf(error)
      }
    })

  const save = (): void => attempt(async (brain) => {
    const record = providerOf(id, draft, saved)
    // Has to come before the upsert, while the old key is still the stored one.
    await refuseWrongKey(brain, record, saved)
    const { id: providerId } = await brain.call('customProviders.upsert', record)
    // Emptied only after the upsert succeeded, so after a failure the person needn't type the
    // secrets again.
    change({ apiKey: '', headers: [], clearHeaders: false })
    // A provider with image or video models alone has no chat model here and is reported as saved
    // without a test. A failed test doesn't undo the save; the message says both.
    if (record.models.length > 0) {
      const { ok, error } = await brain.call('providers.test', { providerId })
      task.setSuccess(ok ? t('models.works') : t('models.savedButFailed', { reason: runErrorText(error ?? 'internal', t) }))
    } else task.setSuccess(t('setup.saved'))
    onSaved()
  })

  const fetchModels = (): void => attempt(async (brain) => {
    const connection = connectionOf(draft)
    const keeps = saved && isSameServer(saved, connection.baseUrl)
    const isTyped = connection.apiKey !== undefined || connection.headers !== undefined
    // The stored connection can be used only if nothing about it differs in the form: same
    // address, same api, no new key and no header change.
    const isSaved = keeps && !isTyped && saved.baseUrl === connection.baseUrl && saved.api === connection.api
    // Saved secrets can't be read back into the form, so a changed connection would go out without
    // them. Example: a key is saved, the path changes from /v1 to /v2 and the key field is empty;
    // the person is asked to save first. On another origin the saved secrets don't apply, and just
    // the typed ones are sent.
    if (keeps && !isSaved && ((saved.hasApiKey && !connection.apiKey) || (saved.hasHeaders && !connection.headers))) {
      throw new SetupError('models.custom.saveFirst')
    }
    const { models } = isSaved
      ? await brain.call('customProviders.fetchSavedModels', { providerId: saved.id })
      : await brain.call('customProviders.fetchModels', connection)
    if (models.length === 0) task.setSuccess(t('models.custom.noneOffered'))
    else change({ models: withOffered(draft.models, models) })
  })
  return { draft, change, saved, capabilities, task, save, fetchModels }
}

/** What the person entered stays, whether the service lists it or not. */
function withOffered(rows: readonly DraftModel[], offered: readonly CustomModel[]): DraftModel[] {
  // Follows the service's order but reuses existing rows, so entered limits survive. Rows
  // [unlisted] with m offered give [m, unlisted]; rows with a blank id are dropped.
  const listed = offered.map((model) => rows.find(({ id }) => id.trim() === model.id) ?? modelRow(model))
  return [...listed, ...rows.filter((row) => row.id.trim() && !listed.includes(row))]
}

/** A new key that the service refuses replaces none. Whether it lists its models doesn't matter here. */
async function refuseWrongKey(brain: BrainPeer, { baseUrl, api, apiKey, headers }: ReturnType<typeof providerOf>, saved: CustomProviderInfo | undefined): Promise<void> {
  // With saved headers that weren't typed again, the trial would lack them, and a refusal would
  // say nothing about the key.
  if (!apiKey || (saved?.hasHeaders && !headers)) return
  try {
    await brain.call('customProviders.fetchModels', { baseUrl, api, apiKey, ...(headers && { headers }) })
  } catch (error) {
    // Other failures are swallowed, since a service may work without offering a model list.
    if (error instanceof RpcError && failureCode(error) === 'auth_failed') throw error
  }
}

function useCapabilities({ models }: Draft): ReadonlyMap<string, CustomModelCapabilities> {
  const { peer } = useRpc()
  const [known, setKnown] = useState<ReadonlyMap<string, CustomModelCapabilities>>(new Map())
  // A string as dependency compares by content, so editing a limit doesn't start a new lookup.
  // Blank and repeated names are left out.
  const key = JSON.stringify([...new Set(models.map(({ id }) => id.trim()).filter(Boolean))])
  useEffect(() => {
    const asking = new AbortController()
    const timer = setTimeout(() => {
      const ids = JSON.parse(key) as string[]
      if (ids.length === 0) return
      peer?.call('customProviders.resolveModels', { models: ids.map((id) => ({ id })) }, { signal: asking.signal }).then(
        (answer) => setKnown(new Map(answer.models.map((model) => [model.id, model.capabilities]))),
        // The fields then only show no hints.
        () => {},
      )
    }, SETTLE_MS)
    // Runs at each change of the names: it stops a lookup that is still waiting and aborts one
    // already sent.
    return () => {
      clearTimeout(timer)
      asking.abort()
    }
  }, [peer, key])
  return known
}
