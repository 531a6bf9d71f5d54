/** What comes with a person's own words. */
export const messages = {
  quote: (sender: string, content: string): string => `[In reply to ${sender}:]\n${content.replaceAll(/^/gm, '> ')}\n\n`,
  file: (name: string, text: string, isCut: boolean): string =>
    `[Attached file: ${name}]\n${text}${isCut ? '\n[The rest of the file is left out.]' : ''}\n[End of ${name}]`,
}
