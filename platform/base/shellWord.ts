/** A text as a shell takes it: one word, in which nothing has a meaning of its own. */
export const shellWord = (text: string): string => `'${text.replaceAll("'", String.raw`'\''`)}'`
