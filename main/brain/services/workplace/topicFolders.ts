/*
 * Describes the folders that a Bot or a topic works in, and checks a folder that a person picks
 * before it is registered. `topicView` builds on `workplaces`, which also creates the Bot's own
 * folder, so even asking for a view can write to the disk. `registerFolder` stores only what
 * `usableFolder` has resolved and accepted. What doesn't pass ends in `refuse`, with the reason as
 * the error's message.
 */
import { mkdir, realpath, stat } from 'node:fs/promises'
import { parse } from 'node:path'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { FolderSelection, WorkingFolder, Workplaces } from '#contract/topics/folders.ts'
import type { TopicWorkplaceView } from '#contract/topics/workplaceMethods.ts'
import { isInside } from '#platform/base/isInside.ts'
import { unlessMissing } from '#platform/base/systemError.ts'
import { closedPlaces, existing } from '#platform/sandbox/places.ts'
import type { Association } from '#store/topics/workingFoldersRepo.ts'

import type { Brain } from '../../brain.ts'
import { runs } from '../../engine/runs.ts'
import { homeFolder } from './selectedFolders.ts'

const refuse = (reason: string): never => {
  throw new RpcError(RpcErrorCodes.invalidParams, reason)
}

/** The Bot's own folder, which is there from now on. */
export async function homeOf({ dataDir }: Brain, botId: string): Promise<string> {
  const home = homeFolder(dataDir, botId)
  // With `recursive`, a folder that is there already is no error. The mode, for the owner alone,
  // counts only when the folder is created.
  await mkdir(home, { recursive: true, mode: 0o700 })
  return home
}

/** A Bot's registered folders, with the part that each has in a selection. */
export async function workplaces(brain: Brain, botId: string, selection: FolderSelection): Promise<Workplaces> {
  const { primary, readonly, writable = [] } = selection
  // A later entry replaces an earlier one with the same id: a folder listed as both readonly and
  // writable ends up writable.
  const roles = new Map<string, WorkingFolder['role']>([
    [primary, 'primary'], ...readonly.map((id) => [id, 'readonly'] as const), ...writable.map((id) => [id, 'writable'] as const),
  ])
  const folders = brain.store.workingFolders.list(botId, [...roles.keys()])
  return {
    home: await homeOf(brain, botId),
    folders: folders.map((folder) => ({ ...folder, ...(roles.has(folder.id) && { role: roles.get(folder.id) }) })),
    currentId: primary,
  }
}

export const isTopicBusy = (brain: Brain, topicId: string): boolean => runs(brain).active.some((run) => run.topicId === topicId)

export async function topicView(brain: Brain, botId: string, topicId: string): Promise<TopicWorkplaceView> {
  const { store } = brain
  const topic = store.topics.get(topicId)
  // Covers a topic that doesn't exist as well as one of another Bot. The `return` is needed for
  // the compiler to know that `topic` is defined below.
  if (topic?.botId !== botId) return refuse('unknown_topic')
  const selection = store.topicFolders.selection(topicId)
  const workplace = await workplaces(brain, botId, selection)
  // Folders with a `location` are on another device and can't be looked up here.
  const chosen = workplace.folders.filter(({ role, location }) => role !== undefined && location === undefined)
  const found = await Promise.all(chosen.map(({ path }) => unlessMissing(stat(path)).catch(() => undefined)))
  // One chosen folder that is missing, unreadable or no longer a folder is enough to refuse the
  // whole view.
  if (found.some((stats) => !stats?.isDirectory())) refuse('workplace_folder_missing')
  const { primary: folderId, readonly, writable } = selection
  const revision = topic.workplaceRevision ?? 0
  return { topicId, folderId, revision, busy: isTopicBusy(brain, topicId), workplace: { ...workplace, revision }, readonly, ...(writable && { writable }) }
}

/** Registers a folder that the person chose. */
export async function registerFolder(brain: Brain, botId: string, path: string, association: Association): Promise<WorkingFolder> {
  return brain.store.workingFolders.register(botId, await usableFolder(brain, path), association)
}

/** The real path of a folder that the person chose. What no Bot may ever read can't be one. */
export async function usableFolder(brain: Brain, path: string): Promise<string> {
  // Links are resolved first, so that the checks below judge the real place and not the name that
  // leads there.
  const folder = await realpath(path).catch(() => refuse('Invalid folder'))
  if (!(await stat(folder)).isDirectory()) refuse('Not a directory')
  const closed = await existing([brain.dataDir, ...closedPlaces()])
  // The root of the file system is refused by itself: `/` equals its own root, while
  // `/work/garden` doesn't.
  if (folder === parse(folder).root || closed.some((place) => isInside(place, folder))) refuse('protected_path')
  return folder
}
