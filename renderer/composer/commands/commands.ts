import type { ConnectorCommand } from '#contract/connectors/commands.ts'
import type { Skill } from '#contract/skills/skill.ts'

/** Whose command it is. */
export interface CommandOwner {
  id: string
  name: string
}

export type Command =
  | { kind: 'skill'; owner: CommandOwner; skill: Skill }
  | { kind: ConnectorCommand['kind']; owner: CommandOwner; connection: ConnectorCommand }

export const COMMAND_KINDS = ['skill', 'app', 'mcp'] as const satisfies readonly Command['kind'][]

const HELP: ReadonlySet<string> = new Set(['help', '帮助'])

export const tokenOf = (command: Command): string => (command.kind === 'skill' ? command.skill.name : command.connection.token)

/** What the person writes for it; only the first owner's commands need no name. */
export const commandText = (command: Command, defaultOwnerId: string | undefined): string =>
  `/${tokenOf(command)}${command.owner.id === defaultOwnerId ? '' : ` @${command.owner.name}`}`

/** Asks how a command is used, instead of using it. */
export function isHelpRequest(text: string): boolean {
  const words = /^\/\S.*\s(\S+)\s*$/u.exec(text)
  return words?.[1] !== undefined && HELP.has(words[1].toLowerCase())
}

/** Only the beginning of a message names a command. */
export const isCommandLine = (text: string): boolean => /^\/[^\r\n]*$/.test(text) && !isHelpRequest(text)

/** Others could not be typed, or mean something else. */
export const isUsable = (command: Command): boolean => !HELP.has(tokenOf(command).toLowerCase()) && !/[\p{Cc}\p{Cf}]/u.test(tokenOf(command))

/** Whether a whole command was written, or even what it is to do; until then it is looked for. */
export function commandProgress(text: string, commands: readonly Command[], defaultOwnerId: string | undefined): 'search' | 'known' | 'past' {
  const typed = text.toLowerCase()
  const written = typed.trimEnd()
  const texts = commands.map((command) => commandText(command, defaultOwnerId).toLowerCase())
  if (texts.includes(written) || commands.filter((command) => `/${tokenOf(command).toLowerCase()}` === written).length === 1) return 'known'
  return texts.some((full) => typed.startsWith(`${full} `)) ? 'past' : 'search'
}

/** In the order of their kinds. */
export function matchCommands(text: string, commands: readonly Command[]): Command[] {
  const query = text.slice(1).trim().toLowerCase()
  return COMMAND_KINDS.flatMap((kind) => commands.filter((command) => command.kind === kind && searchText(command).includes(query)))
}

const searchText = (command: Command): string =>
  [command.owner.name, tokenOf(command), command.kind === 'skill' ? command.skill.description : ''].join(' ').toLowerCase()
