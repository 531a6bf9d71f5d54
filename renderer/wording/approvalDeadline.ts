/*
 * Works out how long an approval can still be answered and what happens at zero, and words the
 * countdown and the approval itself. The caller passes the time in, so the same input gives the
 * same result.
 */
import type { Approval, ApprovalText } from '#contract/approvals/approval.ts'
import type { Language } from '#contract/text/language.ts'

export interface ApprovalDeadline {
  /** Whole seconds that are left. */
  remaining: number
  /** Once the time is up the run waits no longer, yet the answer still counts. */
  pauses: boolean
  paused: boolean
  expired: boolean
}

export function approvalDeadline(approval: Approval, now: number): ApprovalDeadline {
  // Rounded up, so 200 ms still count as 1 and zero means that the time is really up. A deadline
  // in the past gives 0, not a negative number.
  const remaining = Math.max(0, Math.ceil((Date.parse(approval.expiresAt) - now) / 1000))
  const pauses = !approval.routineRunId && !approval.draft && !approval.connectorNetworkSite && approval.category !== 'settings_change'
  // While time is left both are false; at zero exactly one of them is true, depending on `pauses`.
  return { remaining, pauses, paused: remaining === 0 && pauses, expired: remaining === 0 && !pauses }
}

/** Such as 2:05 or 1:02:05. */
export function approvalCountdown(seconds: number): string {
  // 3725 seconds are 1 hour and 62 minutes, of which 62 % 60 = 2 are left beside the hour, and 5
  // seconds.
  const [hours, minutes] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60]
  const two = (part: number): string => `${part}`.padStart(2, '0')
  return hours > 0 ? `${hours}:${two(minutes)}:${two(seconds % 60)}` : `${minutes}:${two(seconds % 60)}`
}

/**
 * A language that is missing gets the approval's own title and facts, both together.
 */
export const approvalText = ({ localized, title, facts }: Approval, language: Language): ApprovalText => localized?.[language] ?? { title, facts }
