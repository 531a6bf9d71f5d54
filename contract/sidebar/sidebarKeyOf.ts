/** The sidebar's row for what a Bot does, by itself or in a group. */
export const sidebarKeyOf = ({ botId, groupId }: { botId?: string | null | undefined; groupId?: string | null | undefined }) =>
  groupId ? (`group:${groupId}` as const) : (`dm:${botId}` as const)
