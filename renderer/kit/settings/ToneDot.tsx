/*
 * Translates the tone of a setting into the state of a StatusDot, with 'stopped' for unlisted
 * tones.
 */
import { StatusDot, type StatusDotProps } from '../StatusDot.tsx'

const states: Readonly<Partial<Record<string, StatusDotProps['state']>>> = { ok: 'done', warn: 'waiting', danger: 'failed' }

export function ToneDot({ tone }: { tone: string }) {
  return <StatusDot state={states[tone] ?? 'stopped'} />
}
