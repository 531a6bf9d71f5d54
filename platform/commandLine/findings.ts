import type { CommandAnalysis, CommandWarning, Invocation } from './analysis.types.ts'

/** What has been found out about a command so far. */
export class Findings {
  readonly commands: Invocation[] = []
  readonly reads = new Set<string>()
  readonly writes = new Set<string>()
  readonly deletes = new Set<string>()
  readonly domains = new Set<string>()
  readonly warnings = new Set<CommandWarning>()
  readonly unknownOptions = new Set<string>()
  readonly piped = new Set<number>()
  /** Functions that the command defines; what they run is found where they are defined. */
  readonly functions = new Set<string>()
  network = false
  isIncomplete = false
  changes = false
  redirects = { input: false, output: false }
  /** Something fetches from the network, and something runs code that isn't in its arguments. */
  downloads = false
  runsInput = false

  result(): CommandAnalysis {
    if (this.downloads && this.runsInput) this.warnings.add('download_and_execute')
    if (this.isIncomplete) this.warnings.add('incomplete_analysis')
    const { input, output } = this.redirects
    return {
      programs: [...new Set(this.commands.map(({ program }) => program))],
      commands: this.commands,
      reads: [...this.reads], writes: [...this.writes], deletes: [...this.deletes], domains: [...this.domains],
      network: this.network, incomplete: this.isIncomplete, warnings: [...this.warnings], unknownOptions: [...this.unknownOptions],
      readonly: !this.changes && !this.network && this.unknownOptions.size + this.writes.size + this.warnings.size === 0,
      ...((input || output) && { fileRedirect: true }), ...(output && { outputRedirect: true }), ...(input && { inputRedirect: true }),
      ...(this.piped.size > 0 && { pipedCommands: [...this.piped].sort((a, b) => a - b) }),
    }
  }
}
