/** The pattern of texts that hold this one, for LIKE with a backslash as its escape character. */
export const likePattern = (text: string): string => `%${text.replaceAll(/[\\%_]/g, String.raw`\$&`)}%`
