/** What models read about what happens by itself when they work. */
export const hooks = {
  formatted: '[The file was formatted afterwards, so its text may differ a little from what you wrote.]',
  notFormatted: (why: string): string => `[The file is written, but could not be formatted afterwards${why ? `: ${why}` : '.'}]`,
}
