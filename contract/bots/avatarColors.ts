/** The colour names of the whole interface, in the order in which pickers show them. */
export const BOT_AVATAR_COLORS = [
  'orange',
  'amber',
  'blue',
  'violet',
  'pink',
  'teal',
  'green',
  'brown',
  'ink',
  'gray',
] as const
