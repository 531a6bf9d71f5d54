/** At the head of all that is shown of an offer. */
export const mark = { icon: 'refresh', tone: 'violet' } as const
