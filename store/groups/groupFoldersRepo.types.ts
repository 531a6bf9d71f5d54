import type { GroupFolder, GroupMemberWorkspace } from '#contract/groups/group.ts'

export interface GroupFolderIdentity {
  primaryFolderId: string | null
  /** Rises with every change of the folders. */
  revision: number
  primaryInitialized: boolean
}

/** The folders that a group shares, of which one may be primary. */
export interface GroupFoldersRepo {
  identity(groupId: string): GroupFolderIdentity
  list(groupId: string): GroupFolder[]
  /** False when the folder was there already. */
  add(groupId: string, path: string, location?: string, displayPath?: string): boolean
  remove(groupId: string, folderId: string): boolean
  setPrimary(groupId: string, folderId: string | null): void
  /** Raises the revision and the group's time of change. */
  touch(groupId: string): void
}

export interface StoredMemberWorkspace extends Pick<GroupMemberWorkspace, 'taskId' | 'sourceConversationId' | 'botId' | 'state' | 'errorCode'> {
  groupId: string
  worktreeId: string
  integrationPath: string
  executionLocation: string | null
  workspaceRevision: number
  runId: string | null
  updatedAt: string
}

/** The worktree in which a member carries out a task, and how far its integration has come. */
export interface GroupMemberWorkspacesRepo {
  get(taskId: string): StoredMemberWorkspace | undefined
  list(groupId: string, sourceConversationId?: string): StoredMemberWorkspace[]
  /** Neither integrated nor removed, oldest first. */
  open(limit?: number): StoredMemberWorkspace[]
  byIntegrationPath(path: string): StoredMemberWorkspace[]
  save(workspace: Omit<StoredMemberWorkspace, 'updatedAt'>): StoredMemberWorkspace
  /** Hands a worktree that is being worked in to the task that repeats a step. */
  rekey(fromTaskId: string, toTaskId: string, worktreeId: string): boolean
  /** At start-up: settles what an earlier process was doing. */
  interrupted(): void
}
