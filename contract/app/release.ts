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
export type ReleaseBuild = z.infer<typeof builds>

/** The same with what a program that replaces itself must know: only what has this digest is run. */
export const UpdateManifestSchema = ReleaseManifestSchema.extend({
  /** A JSON text with the notes in each language. */
  notes: z.string().optional(),
  files: z.partialRecord(
    builds,
    z.strictObject({ size: z.int().min(1).max(4_000_000_000), sha256: z.string().regex(/^[0-9a-f]{64}$/) }),
  ).default({}),
})
export type UpdateManifest = z.infer<typeof UpdateManifestSchema>

/** What a build of this computer is called; undefined where none is made. */
export const releaseBuild = (platform: string, arch: string): ReleaseBuild | undefined => builds.safeParse(`${platform}-${arch}`).data

/** Whether a release came after the one that runs. */
export function isNewerRelease(version: string, running: string): boolean {
  const numbers = (text: string): number[] => text.split('.', 3).map((part) => Number.parseInt(part) || 0)
  const [old, found] = [numbers(running), numbers(version)]
  const differing = found.findIndex((number, index) => number !== (old[index] ?? 0))
  return differing >= 0 && (found[differing] ?? 0) > (old[differing] ?? 0)
}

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
