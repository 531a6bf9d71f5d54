import * as z from 'zod'

import { type GrantScope, GrantScopeSchema } from '../approvals/grant.ts'
import { IdSchema } from '../common/id.ts'
import { AbsolutePathSchema } from '../common/path.ts'
import { CanonicalTimeSchema } from '../common/time.ts'
import { type Category, CategorySchema } from '../permissions/category.ts'
import { WorkspaceSnapshotSchema } from '../execution/workspace.ts'

const MAX_PROGRAMS = 200

const SCOPES: Partial<Record<Category, readonly GrantScope['kind'][]>> = {
  web: ['domain', 'login', 'submit', 'paid_image'],
  run_command: ['programs'],
  read_file: ['folder'],
  list_dir: ['folder'],
  write_file: ['workplace'],
  computer: ['apps'],
  connector: ['connector'],
  send_out: ['send_target'],
}

/** Nobody may be there to say which folder a relative path was meant for. */
const isAbsolute = (path: string): boolean => AbsolutePathSchema.safeParse(path).success

function isPlain(scope: GrantScope): boolean {
  if (scope.kind === 'folder') return isAbsolute(scope.path)
  if (scope.kind === 'workplace') return isAbsolute(scope.root)
  return scope.kind !== 'programs' || (isAbsolute(scope.root) && scope.programs.length <= MAX_PROGRAMS)
}

/** What the person allows a routine beforehand, so that a run at night waits for nobody. */
export const RoutinePreauthInputSchema = z
  .strictObject({ category: CategorySchema, scope: GrantScopeSchema })
  .refine(({ category, scope }) => !!SCOPES[category]?.includes(scope.kind) && isPlain(scope), 'Unsupported preauthorization scope')
export type RoutinePreauthInput = z.infer<typeof RoutinePreauthInputSchema>

export const RoutinePreauthSchema = z.strictObject({
  id: IdSchema,
  routineId: IdSchema,
  operation: RoutinePreauthInputSchema,
  createdAt: CanonicalTimeSchema,
  /** Null while it is in force. */
  revokedAt: CanonicalTimeSchema.nullable(),
  /** The routine's folders as they were when it was allowed. */
  workspaceSnapshot: WorkspaceSnapshotSchema.nullable(),
  /** Why it no longer applies as it was saved. */
  invalidReason: z.enum(['permission', 'workspace', 'runner', 'isolation', 'validation']).optional(),
})
export type RoutinePreauth = z.infer<typeof RoutinePreauthSchema>
