/*
 * Lets people list, open and preview what lies in a group's folders. A request is registered under
 * its id so that a separate cancel call can abort it. Its folder is then resolved to a real root,
 * and its path is checked against that root before anything is read or opened.
 */
import { mkdir } from 'node:fs/promises'
import { basename } from 'node:path'

import { previewKind } from '#contract/preview/kind.ts'

import { openOrReveal } from '../../engine/openOrReveal.ts'
import { knownGroup } from '../../services/groups/knownGroup.ts'
import { groupFolders, groupHome } from '../../services/workplace/selectedFolders.ts'
import { defineMethods } from '../handlers.ts'
import { longFiles as longFilesOf } from '../preview/longFiles.ts'
import { readPreview } from '../preview/readPreview.ts'
import { listFolder, openRoot, pathWithin, refuse, type Root } from './groupFiles.ts'

interface Named {
  groupId: string
  folderId?: string | undefined
}

/** The folders of a group, for people to look through. */
export const methods = defineMethods((brain) => {
  const requests = new Map<string, AbortController>()
  const longFiles = longFilesOf(brain)
  // Runs the work under a signal that ends with the caller, with a cancel call for this id, or
  // with the brain itself. The entry is removed in the end even when the work throws, so the map
  // holds just running requests.
  const during = async <Result>(requestId: string, caller: AbortSignal, work: (signal: AbortSignal) => Promise<Result>): Promise<Result> => {
    const request = new AbortController()
    requests.set(requestId, request)
    try {
      return await work(AbortSignal.any([caller, request.signal, brain.stopping]))
    } finally {
      requests.delete(requestId)
    }
  }
  const rootOf = async ({ groupId, folderId }: Named, token?: string): Promise<Root> => {
    const group = knownGroup(brain, groupId)
    const folders = groupFolders(brain, group)
    // Without a folder id the first of the group's folders is taken; 'home' names the group's own
    // folder even if it is not in that list.
    const folder = folderId === 'home' ? groupHome(brain, group) : folderId === undefined ? folders[0] : folders.find(({ id }) => id === folderId)
    if (!folder) return refuse('group_files_unavailable')
    // The group's own folder is made when it is needed.
    if (folder.id === 'home') await mkdir(folder.path, { recursive: true, mode: 0o700 })
    const root = await openRoot(folder.path)
    // Listing passes no token and gets the current one back. Opening and previewing hand it in
    // again, so they fail once another folder stands at the same path.
    return token === undefined || token === root.token ? root : refuse('group_files_changed')
  }
  return {
    'groups.files.list': ({ requestId, path, cursor, limit, ...folder }, { signal }) =>
      during(requestId, signal, async (ended) => listFolder(await rootOf(folder), path, { cursor, limit }, ended)),
    'groups.files.open': ({ requestId, path, rootToken, ...folder }, { signal }) =>
      during(requestId, signal, async (ended) => {
        const root = await rootOf(folder, rootToken)
        const file = await pathWithin(root, path)
        // A kind that can be previewed is not opened on the computer; the client gets back what it
        // needs to ask for the preview.
        if (previewKind(basename(file))) return { ok: true, preview: { ...folder, path, rootToken } }
        await openOrReveal(brain, file, [root.path], ended)
        return { ok: true }
      }),
    'groups.files.preview': ({ requestId, path, rootToken, expectedRevision, ...folder }, { signal }) =>
      during(requestId, signal, async (ended) => {
        const root = await rootOf(folder, rootToken)
        const file = await pathWithin(root, path)
        return longFiles.begin(requestId, await readPreview({ path: file, root: root.path, kind: previewKind(basename(path)) }, expectedRevision, ended))
      }),
    'groups.files.cancel': ({ requestId }) => {
      // The abort reaches a request still at work, while the release is for a preview that already
      // returned and whose id is gone from the map.
      requests.get(requestId)?.abort()
      longFiles.release(requestId)
      return { ok: true }
    },
  }
})
