import { realpath, stat } from 'node:fs/promises'

import type { WorkspaceSnapshot } from '#contract/execution/workspace.ts'
import { unlessMissing } from '#platform/base/systemError.ts'
import type { TaskAuthority } from '#store/runs/taskAuthority.ts'

import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { homeFolder, type SelectedFolder, topicFolders } from '../workplace/selectedFolders.ts'

type Root = WorkspaceSnapshot['roots'][number]

/** What a run may do at this moment, for the tasks that it hands on. */
export async function authorityOf(brain: Brain, { id: runId, request, outlet }: Pick<RunContext, 'id' | 'request' | 'outlet'>): Promise<TaskAuthority> {
  const { bot, topicId: conversationId, cause: { taskId } = {} } = request
  const { store, dataDir } = brain
  const groupId = store.topics.inGroup(conversationId)?.groupId
  const scope = { botId: bot.id, conversationId }
  const home = homeFolder(dataDir, bot.id)
  const found = await Promise.all(topicFolders(brain, bot.id, conversationId).map(rootOf))
  const roots = found.filter((root, index) => found.findIndex(({ canonicalPath }) => canonicalPath === root.canonicalPath) === index)
  const [main] = roots
  if (main?.role !== 'primary') throw new Error('The working folder is not on this computer.')
  const pathsOf = (isWanted: (root: Root) => boolean): string[] => roots.filter(isWanted).map(({ canonicalPath }) => canonicalPath)
  return {
    source: { ...scope, runId, messageId: outlet.messageId ?? runId, ...(groupId && { groupId }), ...(taskId && { taskId }) },
    permissions: store.permissions.effective(groupId ? { groupId } : { botId: bot.id }),
    mode: store.executionSettings.forRuns(scope).mode,
    workplace: {
      value: { home, folders: [], currentId: main.id },
      cwd: main.path,
      roots: roots.map(({ path }) => path),
      home,
      boundary: {
        boundaryVersion: 1,
        conflict: 'none',
        roots,
        revision: 0,
        primaryId: main.id,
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
  const now = await Promise.all(boundary.roots.map(rootOf))
  return boundary.roots.every(({ canonicalPath, device, inode }, index) =>
    canonicalPath === now[index]?.canonicalPath && (inode === null || (device === now[index].device && inode === now[index].inode)))
}

/** A folder that isn't there yet has no identity. */
async function rootOf({ id, role, path }: SelectedFolder): Promise<Root> {
  const found = await unlessMissing(stat(path, { bigint: true }))
  const canonicalPath = found ? await realpath(path) : path
  return { id, role, path, canonicalPath, device: found ? `${found.dev}` : null, inode: found ? `${found.ino}` : null }
}
