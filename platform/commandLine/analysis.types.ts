export interface Invocation {
  readonly program: string
  readonly args: string[]
}

/** Why a command deserves a second look, in the words that approval cards know. */
export type CommandWarning =
  | 'incomplete_analysis' | 'unknown_command_directory' | 'system_settings' | 'force_push' | 'hard_remote_reset' | 'shutdown'
  | 'kill_init' | 'killall_without_target' | 'download_and_execute' | 'docker_access' | 'privilege_escalation'
  | 'command_install_confirmation' | 'command_background_confirmation'

/** What can be told about a shell command from its text. Paths are absolute; one that ends in "/*" stands for anything in a folder. */
export interface CommandAnalysis {
  /** The whole command, when it is one program with arguments that stand there as they are. */
  literalCommand?: Invocation
  /** The same, with its output going to a file. */
  literalOutputRedirect?: { readonly command: Invocation; readonly path: string; readonly operator: '>' | '>>' }
  programs: string[]
  commands: Invocation[]
  reads: string[]
  /** Files that it changes, creates or removes. */
  writes: string[]
  /** Those among `writes` that it removes. */
  deletes: string[]
  domains: string[]
  network: boolean
  /** Something is started, read or written that the text doesn't tell. */
  incomplete: boolean
  warnings: CommandWarning[]
  unknownOptions: string[]
  /** It changes nothing, reaches no network, and all of it is understood. */
  readonly: boolean
  fileRedirect?: true
  outputRedirect?: true
  inputRedirect?: true
  negated?: true
  /** Positions in `commands` of those in a pipeline. */
  pipedCommands?: number[]
}

/** These ask for a person's word on this very command, whatever was allowed before. */
export const DANGERS: ReadonlySet<CommandWarning> = new Set<CommandWarning>([
  'system_settings', 'force_push', 'hard_remote_reset', 'shutdown', 'kill_init', 'killall_without_target',
  'download_and_execute', 'docker_access', 'privilege_escalation',
])
