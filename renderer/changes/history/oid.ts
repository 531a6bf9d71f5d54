/** How much of a commit's name tells it from others. */
export const SHORT_OID = 8
