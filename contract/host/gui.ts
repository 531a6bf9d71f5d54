import * as z from 'zod'

import { ProxyAddressSchema } from '../app/network.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { AbsolutePathSchema } from '../common/path.ts'
import { WebUrlSchema } from '../common/url.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { fileDialogFilters } from './fileDialog.ts'
import { SkillDropPathsSchema } from './skillDrop.ts'

const path = z.strictObject({ path: AbsolutePathSchema })

const confirmation = z
  .strictObject({
    title: z.string().check(maxLength(200)).optional(),
    message: z.string().min(1).check(maxLength(2_000)),
    detail: z.string().check(maxLength(20_000)).optional(),
    buttons: z.array(z.string().min(1).check(maxLength(200))).min(1).max(5),
    defaultId: z.int().nonnegative().optional(),
    /** What closing the box means. */
    cancelId: z.int().nonnegative(),
  })
  .refine(({ buttons, defaultId = 0, cancelId }) => Math.max(defaultId, cancelId) < buttons.length)

/** What an owner without a window asks of the one that is attached. */
export const GuiHostMethods = {
  'gui.pick': {
    params: z.strictObject({
      kind: z.enum([
        'folder',
        'folder-create',
        'file',
        'skill-import',
        'plugin-folder',
        'plugin-file',
        'team-open',
        'team-save',
      ]),
      defaultName: z.string().min(1).check(maxLength(200)).optional(),
      defaultPath: AbsolutePathSchema.optional(),
      filters: fileDialogFilters.optional(),
    }),
    result: AbsolutePathSchema.nullable(),
  },
  'gui.confirm': { params: confirmation, result: z.strictObject({ response: z.int().nonnegative() }) },
  'gui.openPath': { params: path, result: z.null() },
  'gui.revealPath': { params: path, result: z.null() },
  'gui.openExternal': { params: z.strictObject({ url: WebUrlSchema }), result: z.null() },
  'gui.skills.takeDrop': { params: z.strictObject({ dropId: IdSchema }), result: SkillDropPathsSchema.nullable() },
  'gui.updates.proxy': { params: z.strictObject({ url: ProxyAddressSchema.nullable() }), result: z.null() },
} as const satisfies MethodTable
