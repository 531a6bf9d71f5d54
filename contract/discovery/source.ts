import * as z from 'zod'

/** The other tools on this computer from which skills and connections can be brought over. */
export const DiscoverySourceIdSchema = z.enum(['claude-code', 'codex', 'cursor', 'vesk', 'opencode'])
export type DiscoverySourceId = z.infer<typeof DiscoverySourceIdSchema>
