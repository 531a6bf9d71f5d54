import * as z from 'zod'

import { BotPanelTabSchema } from '../app/navigation.ts'
import { ProxyAddressSchema } from '../app/network.ts'
import { noParams } from '../common/entries.ts'
import { IdSchema, nameSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { AbsolutePathSchema, MAX_PATH_LENGTH } from '../common/path.ts'
import { WebUrlSchema } from '../common/url.ts'
import { SafeSecretSchema } from '../providers/values.ts'
import {
  BackgroundStateSchema,
  KeepAwakeLeaseSchema,
  KeepAwakeRequestSchema,
  KeepAwakeStatusSchema,
  PowerSupplySchema,
} from '../routines/power.ts'
import { TrayUpdateSchema } from '../routines/tray.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { fileDialogFilters } from './fileDialog.ts'
import { SkillDropPathsSchema } from './skillDrop.ts'

const bytes = z.instanceof(Uint8Array)

const pathText = z.string().min(1).check(maxLength(MAX_PATH_LENGTH))
/** The path counts only inside one of the roots, links followed. */
const guardedPath = z.strictObject({ path: pathText, allowedRoots: z.array(pathText).min(1).max(202) })

const picked = AbsolutePathSchema.nullable()

const notification = z.strictObject({
  title: z.string().trim().min(1).check(maxLength(200)),
  body: z.string().trim().min(1).check(maxLength(2_000)),
  /** Where a click leads. */
  botId: IdSchema,
  tab: BotPanelTabSchema.optional(),
  conversationId: IdSchema.optional(),
  messageId: IdSchema.optional(),
  routineRunId: IdSchema.optional(),
})

const SecretHostMethods = {
  'host.secrets.isAvailable': { params: noParams, result: z.boolean() },
  'host.secrets.encrypt': { params: z.strictObject({ plain: SafeSecretSchema }), result: bytes },
  'host.secrets.decrypt': { params: z.strictObject({ cipher: bytes }), result: z.string() },
  /** Only the model providers' key variables can be seen. */
  'host.env.detect': { params: noParams, result: z.array(nameSchema) },
  'host.env.read': { params: z.strictObject({ name: nameSchema }), result: z.string().nullable() },
} as const satisfies MethodTable

const DialogHostMethods = {
  'host.pickFolder': {
    params: z.strictObject({ create: z.boolean().optional(), defaultPath: AbsolutePathSchema.optional() }).optional(),
    result: picked,
  },
  'host.pickFile': {
    params: z
      .strictObject({ defaultPath: AbsolutePathSchema.optional(), filters: fileDialogFilters.optional() })
      .optional(),
    result: picked,
  },
  'host.skills.pickFile': { params: noParams, result: picked },
  /** Each drop can be taken once. */
  'host.skills.takeDrop': { params: z.strictObject({ dropId: IdSchema }), result: SkillDropPathsSchema.nullable() },
} as const satisfies MethodTable

const DesktopHostMethods = {
  'host.openPath': { params: guardedPath, result: z.null() },
  'host.revealPath': { params: guardedPath, result: z.null() },
  'host.openExternal': { params: z.strictObject({ url: WebUrlSchema }), result: z.null() },
  'host.notify': {
    params: notification,
    result: z.strictObject({ shown: z.boolean(), reason: z.enum(['foreground', 'unsupported', 'failed']).optional() }),
  },
  /** Null when the system cannot tell how long nobody has used the computer. */
  'host.memoryDreamActivity': {
    params: noParams,
    result: z.strictObject({ idleSeconds: z.number().nonnegative(), supply: PowerSupplySchema }).nullable(),
  },
  'host.setLoginItem': { params: z.strictObject({ openAtLogin: z.boolean() }), result: z.null() },
  /** Null or none: as the system says. */
  'host.updates.proxy': { params: z.strictObject({ url: ProxyAddressSchema.nullable().optional() }), result: z.null() },
} as const satisfies MethodTable

export const RemoteHostMethods = {
  'host.remote.keepAwake': { params: z.strictObject({ enabled: z.boolean() }), result: KeepAwakeStatusSchema },
} as const satisfies MethodTable

export const RoutineHostMethods = {
  'host.keepAwake': { params: KeepAwakeRequestSchema, result: KeepAwakeLeaseSchema },
  'host.backgroundState': { params: noParams, result: BackgroundStateSchema },
  'tray.update': { params: TrayUpdateSchema, result: z.null() },
} as const satisfies MethodTable

/** What the brain asks of the process that has the desktop. */
export const HostMethods = {
  ...SecretHostMethods,
  ...DialogHostMethods,
  ...DesktopHostMethods,
  ...RemoteHostMethods,
  ...RoutineHostMethods,
} as const satisfies MethodTable
export type HostMethods = typeof HostMethods
