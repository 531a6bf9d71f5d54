/**
 * Holds the tool description for writing a project's notes, and the texts around showing them.
 */
export const projectNotes = {
  description: [
    'Write down what everybody who works on this project should know from the start: how it is built, tested and laid out, and what its people want.',
    'The notes are the file AGENTS.md in the main working folder, and this replaces all of them, so keep what still holds. The person is asked first.',
  ].join(' '),
  // Names the path and ranks the notes below the person's request before the text begins, so both
  // are read first.
  block: (path: string, text: string): string =>
    `Notes of this project, from ${path}. They say how its people want to have it done; what the person asks for comes first.\n\n${text}`,
  cut: 'There is more: read the file when you need it.',
  tooLong: 'The notes are too long to be replaced as a whole. Change a part of them with edit_file.',
}
