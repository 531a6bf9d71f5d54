import { realpath, stat } from 'node:fs/promises'
import { join } from 'node:path'

import type { WorkspaceSnapshot } from '#contract/execution/workspace.ts'
import { unlessMissing } from '#platform/base/systemError.ts'
import type { TaskAuthority } from '#store/runs/taskAuthority.ts'
import { folderPaths } from '#store/topics/folderPaths.ts'

import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'

type Root = WorkspaceSnapshot['roots'][number]

/** What a run may do at this moment, for the tasks that it hands on. */
export async function authorityOf({ store, dataDir }: Brain, { id: runId, request, outlet }: RunContext): Promise<TaskAuthority> {
  const { bot, topicId: conversationId, cause: { groupId } = {} } = request
  const scope = { botId: bot.id, conversationId }
  const home = join(dataDir, 'bots', bot.id, 'home')
  const { primary, writable = [], readonly } = store.topicFolders.selection(conversationId)
  const paths = new Map([['home', home], ...folderPaths(store, [primary, ...writable, ...readonly])])
  const wanted = [
    { id: primary, role: 'primary' as const },
    ...writable.map((id) => ({ id, role: 'writable' as const })),
    ...readonly.map((id) => ({ id, role: 'readonly' as const })),
  ]
  const found = await Promise.all(wanted.flatMap(({ id, role }) => {
    const path = paths.get(id)
    return path === undefined ? [] : rootOf(id, role, path)
  }))
  const roots = found.filter((root, index) => found.findIndex(({ canonicalPath }) => canonicalPath === root.canonicalPath) === index)
  const [main] = roots
  if (main?.role !== 'primary') throw new Error('The working folder is not on this computer.')
  const pathsOf = (isWanted: (root: Root) => boolean): string[] => roots.filter(isWanted).map(({ canonicalPath }) => canonicalPath)
  return {
    source: { ...scope, runId, messageId: outlet.messageId ?? runId },
    permissions: store.permissions.effective(groupId ? { groupId } : { botId: bot.id }),
    mode: store.executionSettings.forRuns(scope).mode,
    workplace: {
      value: { home, folders: [], currentId: primary },
      cwd: main.path,
      roots: roots.map(({ path }) => path),
      home,
      boundary: {
        boundaryVersion: 1,
        conflict: 'none',
        roots,
        revision: 0,
        primaryId: primary,
        primaryPath: main.canonicalPath,
        readRoots: pathsOf(() => true),
        writeRoots: pathsOf(({ role }) => role !== 'readonly'),
        denyWriteRoots: pathsOf(({ role }) => role === 'readonly'),
      },
    },
  }
}

/** Whether the folders that a task was given are still the very same ones. */
export async function hasSameFolders({ workplace: { boundary } }: TaskAuthority): Promise<boolean> {
  const now = await Promise.all(boundary.roots.map(({ id, role, path }) => rootOf(id, role, path)))
  return boundary.roots.every(({ canonicalPath, device, inode }, index) =>
    canonicalPath === now[index]?.canonicalPath && (inode === null || (device === now[index].device && inode === now[index].inode)))
}

/** A folder that isn't there yet has no identity. */
async function rootOf(id: string, role: Root['role'], path: string): Promise<Root> {
  const found = await unlessMissing(stat(path, { bigint: true }))
  const canonicalPath = found ? await realpath(path) : path
  return { id, role, path, canonicalPath, device: found ? `${found.dev}` : null, inode: found ? `${found.ino}` : null }
}
