interface Outcome {
  event: 'rpc' | 'engine_ready'
  kind: string
  outcome: 'ok' | 'aborted' | 'preview_failed' | 'read_failed' | 'render_failed'
  sizeBand?: 'small' | 'medium' | 'large' | 'unknown'
  durationMs: number
}

/** Says how long a file took to be read or drawn, and nothing of what it holds. */
export function logPreview(outcome: Outcome): void {
  // eslint-disable-next-line no-console
  console.info(JSON.stringify({ module: 'file-preview', ...outcome }))
}

export const since = (start: number): number => Math.round(performance.now() - start)
