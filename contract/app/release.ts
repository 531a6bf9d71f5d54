import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import { download } from '../common/url.ts'

export const ReleaseVersionSchema = z.string().check(maxLength(60)).regex(/^\d+\.\d+\.\d+$/)

const builds = z.enum(['darwin-x64', 'darwin-arm64', 'win32-x64', 'win32-arm64', 'linux-x64', 'linux-arm64'])

/** The newest release and where each kind of computer downloads it. */
export const ReleaseManifestSchema = z.strictObject({
  version: ReleaseVersionSchema,
  downloads: z.partialRecord(builds, download),
})
export type ReleaseManifest = z.infer<typeof ReleaseManifestSchema>

export const AppUpdateResultSchema = z.discriminatedUnion('status', [
  z.strictObject({ status: z.literal('available'), currentVersion: z.string(), version: ReleaseVersionSchema, url: download }),
  /** All but "current" tell why no download is offered. */
  z.strictObject({
    status: z.enum(['current', 'not_ready', 'unavailable', 'no_download']),
    currentVersion: z.string(),
    version: ReleaseVersionSchema.optional(),
  }),
])
export type AppUpdateResult = z.infer<typeof AppUpdateResultSchema>
