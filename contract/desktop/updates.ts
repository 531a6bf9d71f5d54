/*
 * Describes the update state that the page gets and the actions it may ask for. The objects are
 * strict, so a new field must be added here before a sender may use it, or the whole value is
 * refused.
 */
import * as z from 'zod'

import { ReleaseVersionSchema } from '../app/release.ts'
import { maxLength } from '../common/maxLength.ts'

/** Why this build cannot replace itself. */
export const DesktopUpdateReasonSchema = z.enum(['dev', 'mac_unsigned', 'mac_location', 'linux_deb', 'linux_format'])
export type DesktopUpdateReason = z.infer<typeof DesktopUpdateReasonSchema>

/**
 * Trimming comes first: blank notes fail the minimum, and parsed notes can differ from what was
 * sent.
 */
const notes = z.array(z.string().trim().min(1).check(maxLength(300))).min(1).max(20)

export const ReleaseNotesSchema = z.strictObject({ zh: notes, en: notes })
export type ReleaseNotes = z.infer<typeof ReleaseNotesSchema>

/**
 * No rule ties the phase to the optional fields. "downloading" without a percent passes, so
 * readers must cope with undefined.
 */
export const DesktopUpdateStateSchema = z.strictObject({
  phase: z.enum(['idle', 'checking', 'current', 'available', 'downloading', 'downloaded', 'installing', 'error']),
  currentVersion: z.string().min(1).check(maxLength(100)),
  version: ReleaseVersionSchema.optional(),
  /** When false, the page offers the download page instead. */
  installable: z.boolean(),
  reason: DesktopUpdateReasonSchema.optional(),
  percent: z.int().min(0).max(100).optional(),
  error: z.enum(['network', 'download', 'install']).optional(),
  notes: ReleaseNotesSchema.optional(),
  /** Whether the page prompts for this state by itself. */
  notice: z.boolean(),
})
export type DesktopUpdateState = z.infer<typeof DesktopUpdateStateSchema>

export const DesktopUpdateActionSchema = z.strictObject({
  action: z.enum(['state', 'check', 'download', 'cancel', 'install', 'dismiss']),
})
export type DesktopUpdateAction = z.infer<typeof DesktopUpdateActionSchema>
