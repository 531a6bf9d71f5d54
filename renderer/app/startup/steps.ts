import type { StartupLabelKey } from '#contract/desktop/startupLabels.ts'

/** What a start goes through, as the person is told. */
export const stepOrder = [
  'startup.step.recovery',
  'startup.step.network',
  'startup.step.capabilities',
  'startup.step.services',
] as const satisfies readonly StartupLabelKey[]

const recovery = new Set([
  'data_dir',
  'db_open',
  'migrations',
  'kernel_storage',
  'session_tail_recovery',
  'attachments_recover',
  'background_recover',
  'durable_recovery',
])

/** The step that one of the owner's phases belongs to. */
export function stepKey(phase: string): (typeof stepOrder)[number] {
  if (recovery.has(phase)) return 'startup.step.recovery'
  if (phase === 'network') return 'startup.step.network'
  return /^(?:register|start)\./.test(phase) ? 'startup.step.capabilities' : 'startup.step.services'
}
