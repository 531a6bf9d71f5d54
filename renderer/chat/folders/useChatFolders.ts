/*
 * Builds the model behind the folder picker, either for an existing topic or, with `beginning`,
 * for one not yet created. The selection comes from the stored topic or from the caller's draft,
 * and the workplace supplies the folders that its ids refer to. User actions compute a whole new
 * selection and end in `apply`, which sets the draft or updates the topic and reads it again.
 * Picking a folder takes one step more: it is registered by a call first, and `take` then fits it
 * into the selection.
 */
import { useEffect, useMemo, useState } from 'react'

import type { FolderSelection, WorkingFolder, Workplaces } from '#contract/topics/folders.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { folderError } from '../../folders/folderError.ts'
import type { InheritedFolders } from '../../folders/FolderPickerPanel.tsx'
import type { FolderEntry, FolderModel, FolderTarget, Runner } from '../../folders/model.ts'
import { without, withPrimary, withReadonly, withWritable } from '../../folders/selection.ts'
import { useRunners } from '../../folders/useRunners.ts'
import { useT } from '../../kit/texts.ts'
import { useTopicFolders } from './useTopicFolders.ts'

export interface ChatFoldersOptions {
  botId: string
  /** The topic whose folders they are. */
  topicId?: string | undefined
  /** In place of a topic: what a new one begins with. */
  beginning?: { selection: FolderSelection; set: (selection: FolderSelection) => void } | undefined
  /** The Bot works, or waits for an answer. */
  isRunning: boolean
}

export interface ChatFolders {
  /** Nothing until the folders are known. */
  model?: FolderModel | undefined
  /** Those of the topic before, offered to a new one. */
  inherit?: InheritedFolders | undefined
  /** In full, for paths that are shown in short. */
  paths?: { home: string; current: string } | undefined
}

/**
 * Passed as `timeoutMs`, which gives one pick 11 minutes and 20 seconds.
 */
const PICK_MS = 680_000
const RECENT = 8

/** The folders of a conversation with one Bot, and what the person can change about them. */
export function useChatFolders({ botId, topicId, beginning, isRunning }: ChatFoldersOptions): ChatFolders {
  const t = useT()
  const { peer } = useRpc()
  const runners = useRunners(peer)
  // Only one source is read: a draft passes no topic id here, and a topic leaves the former
  // folders unasked.
  const topic = useTopicFolders(botId, beginning ? undefined : topicId)
  const former = useFormerFolders(botId, beginning !== undefined)
  const [picked, setPicked] = useState<readonly WorkingFolder[]>([])
  const { busy: pending, error, setError, run } = useAction()

  const workplace = beginning ? former?.workplace : topic.data?.workplace
  const selection = beginning?.selection ?? selectionOf(topic.data)
  // Picked folders come last and so replace a workplace entry with the same id. A draft's
  // workplace is not read again after a pick, so without `picked` the new folder would be shown as
  // missing.
  const folders = useMemo(() => new Map([...(workplace?.folders ?? []), ...picked].map((folder) => [folder.id, folder])), [workplace, picked])
  // This return has to stay below the hooks, since React needs the same ones in the same order on
  // each render.
  if (!selection || !workplace) return {}

  // 'home' takes its name and path from the text and the workplace. An id that no list knows keeps
  // its place in the selection, with the text for a missing folder and no path.
  const entry = (id: string): FolderEntry => {
    const folder = folders.get(id)
    if (id === 'home') return { id, name: t('folders.home'), path: workplace.home }
    return folder ? entryOf(folder, runners, t('remote.runner.kind')) : { id, name: t('topicWorkplace.missing') }
  }
  // A folder that is unknown or has no location counts as local.
  const placeOf = (id: string): string => folders.get(id)?.location ?? 'local'
  const only = (id: string): FolderSelection => ({ primary: id, readonly: [], writable: [] })
  // Folders of two computers don't go together.
  const primary = (id: string): FolderSelection => (placeOf(id) === placeOf(selection.primary) ? withPrimary(selection, id) : only(id))

  // A draft changes at once in the caller's state. A topic is read again only after the update has
  // succeeded, so a failed call leaves the shown selection as it was.
  const apply = async (next: FolderSelection, signal?: AbortSignal): Promise<void> => {
    if (beginning) return beginning.set(next)
    if (topicId === undefined) return
    await requirePeer(peer).call('topics.workplace.update', { botId, topicId, selection: next }, { ...(signal && { signal }) })
    topic.refresh()
  }
  const change = (next: FolderSelection): void => void run((signal) => apply(next, signal), folderError)
  /** Takes a folder that was just registered, as what it was picked for. */
  const take = async (folder: WorkingFolder, target: FolderTarget, signal: AbortSignal): Promise<void> => {
    // Kept even when the selection has no room for it, so the folder can then turn up among the
    // recent ones.
    setPicked((before) => [...before, folder])
    const isElsewhere = (folder.location ?? 'local') !== placeOf(selection.primary)
    // Read-only and writable folders join the selection as it is. For other targets the computer
    // decides: with a local primary, a folder at 'runner:a' becomes the only one, while a local
    // folder goes through `withPrimary`.
    const next =
      target === 'readonly' ? withReadonly(selection, folder.id)
      : target === 'writable' ? withWritable(selection, folder.id)
      : target === 'only' || isElsewhere ? only(folder.id)
      : withPrimary(selection, folder.id)
    if (next) await apply(next, signal)
    else setError(target === 'writable' ? 'folders.writableFull' : 'folders.full')
  }
  const pick = (target: FolderTarget, create = false): void =>
    void run(async (signal) => {
      // An answer without a folder changes nothing.
      const { folder } = await requirePeer(peer).call('workplaces.pick', { botId, create }, { signal, timeoutMs: PICK_MS })
      if (folder) await take(folder, target, signal)
    }, folderError)

  const chosen = new Set([selection.primary, ...selection.readonly, ...(selection.writable ?? [])])
  // Sorted before it is cut, so the latest eight remain; a folder without `lastUsedAt` compares as
  // an empty string and goes last.
  const recent = [...folders.values()]
    .filter(({ id }) => !chosen.has(id))
    .toSorted((a, b) => (b.lastUsedAt ?? '').localeCompare(a.lastUsedAt ?? ''))
    .slice(0, RECENT)
  // `busy` tells of the topic and is false for a draft, while `pending` tells of an action started
  // here. An action's error takes precedence over the notice that the runner is offline.
  const model: FolderModel = {
    primary: entry(selection.primary),
    readonly: selection.readonly.map(entry),
    writable: (selection.writable ?? []).map(entry),
    recent: recent.map(({ id }) => entry(id)),
    busy: !beginning && (isRunning || (topic.data?.busy ?? false)),
    pending,
    error: error ?? (topic.data?.runnerOffline ? 'remote.runner.offlineFolder' : undefined),
    failed: topic.failed,
    runners,
    browseRunner: peer && ((location, path, signal) => peer.call('workplaces.browse', { location, path }, { signal })),
    // Registers through the same method as `pick`, but the place is already known, so location and
    // path are sent and `PICK_MS` is not.
    pickRunner: (location, path, target) =>
      void run(async (signal) => {
        const { folder } = await requirePeer(peer).call('workplaces.pick', { botId, location, path }, { signal })
        if (folder) await take(folder, target, signal)
      }, folderError),
    pick,
    pickWritable: placeOf(selection.primary) === 'local' ? () => pick('writable') : undefined,
    setPrimary: (id) => change(primary(id)),
    setOnly: (id) => change(only(id)),
    // `withReadonly` may give no selection; then no call is made and the error is set directly.
    setReadonly: (id) => {
      const next = withReadonly(selection, id)
      if (next) change(next)
      else setError('folders.full')
    },
    remove: (id) => change(without(selection, id)),
  }
  return {
    model,
    // The Bot's own folder is offered anyway.
    inherit: beginning && former && former.selection.primary !== 'home' ? {
      name: entry(former.selection.primary).name,
      active: isSame(selection, former.selection),
      select: () => beginning.set(former.selection),
    } : undefined,
    paths: { home: workplace.home, current: model.primary.path ?? workplace.home },
  }
}

interface FormerFolders {
  selection: FolderSelection
  workplace: Workplaces
}

/** What the Bot's topic before worked in. */
function useFormerFolders(botId: string, isNeeded: boolean): FormerFolders | undefined {
  const { peer } = useRpc()
  const [former, setFormer] = useState<FormerFolders>()
  useEffect(() => {
    if (!peer || !isNeeded) return
    const reading = new AbortController()
    // Without it a new topic still begins in the Bot's own folder.
    peer.call('topics.workplace.initial', { botId }, { signal: reading.signal }).then(setFormer, () => {})
    return () => reading.abort()
  }, [peer, botId, isNeeded])
  return former
}

type StoredSelection = { folderId: string | null; readonly?: string[] | undefined; writable?: string[] | undefined }

/**
 * A null `folderId` means the home folder: with no lists stored, it gives primary 'home' and two
 * empty lists.
 */
const selectionOf = (stored: StoredSelection | undefined): FolderSelection | undefined =>
  stored && { primary: stored.folderId ?? 'home', readonly: stored.readonly ?? [], writable: stored.writable ?? [] }

/**
 * A folder 'docs' on a runner named 'Studio' is called 'Studio · docs'; a runner that is not in
 * the list lends the general word instead.
 */
function entryOf({ id, name, path, displayPath, location }: WorkingFolder, runners: readonly Runner[], anyRunner: string): FolderEntry {
  const isRemote = location?.startsWith('runner:') ?? false
  const runner = runners.find((candidate) => candidate.id === location)?.name ?? anyRunner
  return { id, name: isRemote ? `${runner} · ${name}` : name, path: displayPath ?? path, location }
}

/**
 * Order counts, so read-only folders a, b differ from b, a; a missing `writable` equals an empty
 * one.
 */
const isSame = (one: FolderSelection, other: FolderSelection): boolean =>
  [one, other].map(({ primary, readonly, writable = [] }) => JSON.stringify([primary, readonly, writable])).every((text, _, all) => text === all[0])
