/** The texts of one feature area: each full key with its Chinese and its English text, so that neither can be missing. */
export type Section = Readonly<Record<string, readonly [chinese: string, english: string]>>
