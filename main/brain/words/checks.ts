/** What models read about the commands that check their work. */
export const checks = {
  // Puts each command in backticks and joins them with commas, so two commands read as `lint`,
  // `test`. An empty list would leave the sentence without its commands; the text under unknown is
  // for a folder where none are decided.
  known: (commands: readonly string[]): string =>
    `When you have changed code here and end your turn, these commands check it by themselves: ${commands.map((command) => `\`${command}\``).join(', ')}. You learn what they find.`,
  unknown: 'Your changes to code are to be checked by themselves, but nobody has said yet by which commands in this folder. Once you know the project and have changed code, propose them with check_command_propose, in the same turn.',
  noFolder: 'The main working folder can\'t be found now.',
  proposed: 'The person sees your proposal and decides. Go on with your work, and don\'t propose again.',
  notOneLine: 'Each command has to be one line without control characters.',
  decided: 'It is decided already what checks this folder.',
  // The how part continues "this command", so it takes what exited returns or the timedOut phrase:
  // "this command failed with exit code 2: npm test". Empty output is replaced by a bracketed
  // remark.
  failed: (command: string, how: string, output: string): string =>
    `[From the application: your changes were checked, and this command ${how}: ${command}]\n${output || '[It printed nothing]'}\n\nFind the cause and mend it in the code. Don't weaken the check itself. If it has nothing to do with your changes, say so and end your turn.`,
  // Zero is not singled out and would read "failed with exit code 0", so this suits failures only.
  exited: (code: number | null): string => (code === null ? 'failed' : `failed with exit code ${code}`),
  timedOut: 'took too long and was stopped',
}
