/*
 * Defines the shapes that calls about the application itself exchange: its version and platform,
 * the licences it shows, a feedback report, a link to open and the search for updates. The schemas
 * meet at the end in one table that pairs a method's parameters with its result; the two calls
 * that open something answer null.
 */
import * as z from 'zod'

import { noParams } from '../common/entries.ts'
import { maxLength } from '../common/maxLength.ts'
import { download } from '../common/url.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { AppUpdateResultSchema } from './release.ts'

/** A software component whose licence the application shows. */
export const ThirdPartyDependencySchema = z.strictObject({
  name: z.string().min(1).check(maxLength(200)),
  version: z.string().min(1).check(maxLength(100)),
  license: z.string().min(1).check(maxLength(300)),
})
export type ThirdPartyDependency = z.infer<typeof ThirdPartyDependencySchema>

export const AppDependenciesSchema = z.array(ThirdPartyDependencySchema).max(3_000)

export const platformSchema = z.enum(['darwin', 'win32', 'linux'])

export const AppAboutSchema = z.strictObject({
  version: z.string().min(1).check(maxLength(60)),
  /** What a paired phone compares with what it can speak. */
  phoneCompat: z.int().min(0).max(1_000_000),
  platform: platformSchema.optional(),
})
export type AppAbout = z.infer<typeof AppAboutSchema>

/**
 * Trimming runs before the length check, so a title of blanks becomes empty and is refused. The
 * repository must be an owner and a name with one slash between them, as in "some-owner/app.name";
 * a second slash fails the pattern.
 */
const feedback = z.strictObject({
  repository: z.string().check(maxLength(200)).regex(/^[A-Za-z0-9][A-Za-z0-9-]*\/[A-Za-z0-9_][\w.-]*$/),
  title: z.string().trim().min(1).check(maxLength(200)),
  description: z.string().trim().min(1).check(maxLength(12_000)),
  /** The person has seen where the report goes and sent it all the same. */
  confirmed: z.literal(true),
})

/**
 * "satisfies" checks the table's shape without widening it, so the method names and their exact
 * schemas stay visible to the types built on it.
 */
export const AppProfileMethods = {
  'app.about': { params: noParams, result: AppAboutSchema },
  'app.openFeedback': { params: feedback, result: z.null() },
  'app.openLink': { params: z.strictObject({ url: download }), result: z.null() },
  'app.dependencies': { params: noParams, result: AppDependenciesSchema },
  'app.checkUpdates': { params: noParams, result: AppUpdateResultSchema },
} as const satisfies MethodTable
