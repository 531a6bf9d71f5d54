export interface ParsedCommand {
  name: string
  command: string
  args: readonly string[]
}

const FENCE = /^```(?:json|bash|sh|shell|powershell)?\s*\n([\s\S]*?)\n```\s*$/i

/** What was pasted, without the frame that a documentation puts around it. */
export const pasteTarget = (text: string): string => (FENCE.exec(text.trim())?.[1] ?? text).trim()

/** The words of a line as a shell reads them. None for a line that does more than start one program. */
function commandWords(line: string): string[] | undefined {
  if (/[\r\n\0]/.test(line)) return undefined
  const words: string[] = []
  let quote = ''
  let word: string | undefined
  for (let at = 0; at < line.length; at++) {
    const character = line.charAt(at)
    const next = line.charAt(at + 1)
    if (character === '\\' && quote !== "'" && /["'\s]/.test(next)) {
      word = (word ?? '') + next
      at++
    } else if (character === quote) quote = ''
    else if (!quote && /["']/.test(character)) {
      quote = character
      word ??= ''
    } else if (!quote && /\s/.test(character)) {
      if (word !== undefined) words.push(word)
      word = undefined
    } else if ((!quote && /[;&|<>()]/.test(character)) || character === '`' || (character === '$' && next === '(')) return undefined
    else word = (word ?? '') + character
  }
  if (quote) return undefined
  if (word !== undefined) words.push(word)
  return words[0] ? words : undefined
}

const executableName = (command: string): string => (command.split(/[/\\]/).at(-1) ?? command).replace(/\.(?:exe|cmd|bat)$/i, '')

/** Where the name of the package stands after each program that runs packages. */
const launchers: Readonly<Partial<Record<string, readonly string[]>>> = { npx: [], bunx: [], uvx: [], pnpm: ['dlx'], npm: ['exec'], uv: ['tool', 'run'] }

export function parseCommand(line: string): ParsedCommand | undefined {
  const [command, ...args] = commandWords(line) ?? []
  if (command === undefined) return undefined
  const program = executableName(command)
  if (/^(?:claude|codex)$/i.test(program) && args[0] === 'mcp') {
    // Other programs' own way to add a server: "PROGRAM mcp add NAME -- COMMAND".
    const [, verb, name, separator, server, ...rest] = args
    return verb === 'add' && name && !name.startsWith('-') && separator === '--' && server ? { name, command: server, args: rest } : undefined
  }
  const prefix = Object.hasOwn(launchers, program.toLowerCase()) ? launchers[program.toLowerCase()] : undefined
  const isLauncher = prefix?.every((word, index) => args[index] === word)
  const launched = isLauncher ? args.slice(prefix?.length).find((word) => !word.startsWith('-')) : undefined
  const name = launched?.replace(/@[^@/]*$/, '').split('/').at(-1)
  return { name: name || program, command, args }
}

/** An address on the net that holds no name and no password. */
export function remoteUrl(text: string): URL | undefined {
  const url = /^https?:/i.test(text) ? URL.parse(text) : null
  return url && !url.username && !url.password ? url : undefined
}
