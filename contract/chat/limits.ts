/** The longest text of one message, in characters. */
export const MAX_MESSAGE_TEXT = 100_000
