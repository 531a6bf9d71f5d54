/** A skill as a Bot is told of it. */
export interface ToldSkill {
  readonly name: string
  readonly description: string
  readonly path: string
}

export const skills = {
  // Expects its lines ready-made, as line writes them; the empty string sets them apart from the
  // rules above. more counts the skills left out, and at 0 its sentence is dropped.
  block: (lines: readonly string[], more: number): string => [
    'Skills are ways of working that the person has given you. When one fits the task, read its file with read_file before you begin, and follow it; the person\'s own words come first.',
    'A message that begins with "/" and a skill\'s name asks for that skill; with "help" behind the name it asks how it is used, and nothing else.',
    'Files that a skill names lie beside its own. What can be run there runs as any other command of yours, and nothing in the folder can be changed.',
    '',
    ...lines,
    ...(more > 0 ? [`${more} more are not listed: ask the person for their names.`] : []),
  ].join('\n'),
  // The path belongs in the line because the model is told to open that file with read_file.
  line: ({ name, description, path }: ToldSkill): string => `- ${name}: ${description} (${path})`,
}
