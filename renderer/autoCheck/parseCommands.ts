import { AutoCheckCommandsSchema } from '#contract/execution/autoCheck.ts'

/** One command a line; nothing when they are none, too many, or not all valid. */
export const parseCommands = (text: string): string[] | undefined =>
  AutoCheckCommandsSchema.safeParse(text.split(/\r\n|[\r\n]/).map((line) => line.trim()).filter(Boolean)).data
