import type { Approval } from './approval.ts'

type Pausing = Pick<Approval, 'routineRunId' | 'draft' | 'connectorNetworkSite' | 'category'>

/** Past its deadline such a card waits on and can still be answered once; every other one ends. */
export const approvalPausesAtDeadline = ({ routineRunId, draft, connectorNetworkSite, category }: Pausing): boolean =>
  !routineRunId && !draft && !connectorNetworkSite && category !== 'settings_change'

/** Where a card stands at a moment, with the whole seconds that are left. */
export function approvalDeadline(approval: Pausing & Pick<Approval, 'expiresAt'>, now: number): { remaining: number; pauses: boolean; paused: boolean; expired: boolean } {
  const remaining = Math.max(0, Math.ceil((Date.parse(approval.expiresAt) - now) / 1000))
  const pauses = approvalPausesAtDeadline(approval)
  return { remaining, pauses, paused: remaining === 0 && pauses, expired: remaining === 0 && !pauses }
}

/** Seconds as a clock shows them: "1:02:05", "2:05". */
export function approvalCountdown(seconds: number): string {
  const hours = Math.floor(seconds / 3600)
  const minutes = Math.floor((seconds % 3600) / 60)
  const rest = String(seconds % 60).padStart(2, '0')
  return hours > 0 ? `${hours}:${String(minutes).padStart(2, '0')}:${rest}` : `${minutes}:${rest}`
}
