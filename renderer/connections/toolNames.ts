import type { DiscoverySourceId } from '#contract/discovery/source.ts'

/** What the other tools are called from which connections can be brought over. */
export const toolNames: Readonly<Record<DiscoverySourceId, string>> = {
  'claude-code': 'Claude Code',
  codex: 'Codex',
  cursor: 'Cursor',
  vesk: 'vesk',
  opencode: 'OpenCode',
}
