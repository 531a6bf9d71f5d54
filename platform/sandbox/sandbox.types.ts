/** What a command may touch. Of two places that lie in each other, the inner one decides. */
export interface SandboxRules {
  /** Where the command starts; it may read there. */
  readonly cwd: string
  readonly writable: readonly string[]
  /** Besides the system's programs and those in the person's home; inside a writable folder it is what may not be changed. */
  readonly readable?: readonly string[]
  readonly hidden?: readonly string[]
  /** Local sockets that it may open. Only macOS tells one from another; on Linux no command opens any. */
  readonly sockets?: readonly string[]
  /** Parts of the system, which macOS opens by their names. */
  readonly systemServices?: readonly string[]
  /** What the command sees as its folder for temporary files. Without one it has its own, which is gone with it. */
  readonly temporary?: string
  /** No network at all without this, not even names. */
  readonly network?: NetworkRules
}

export interface NetworkRules {
  /** Names of sites, "*.example.com" for all below one, or every public address. */
  readonly allow: 'public' | readonly string[]
  /** Addresses outside the public internet that the person approved, each as "host:port". */
  readonly local?: readonly string[]
  /** The person's own proxy, with its credentials, if requests have to go through one. */
  readonly proxy?: string
  /** Told the host and port that the command was kept from reaching. */
  readonly onRefused?: (target: string) => void
}

export interface SandboxOptions extends SandboxRules {
  /** Nothing of this process's own environment but the search path, the language and the time zone reaches the command. */
  readonly env?: Readonly<Record<string, string>>
  /** Ends the command and everything that it started. */
  readonly signal?: AbortSignal
  /** Whether `write` will be used. Otherwise the command finds its input at an end. */
  readonly hasInput?: boolean
  /** Gets what the command prints, as it comes; both of its streams in the order in which it wrote them. */
  readonly onOutput?: (text: string) => void
  /** Gets what the command prints as errors, which is then no part of its output. */
  readonly onErrors?: (text: string) => void
  /** How much of the output `ended` gives back: the beginning and the end. */
  readonly maxOutput?: number
}

export interface SandboxedCommand {
  readonly pid: number
  /** Answers when nothing that the command started runs any more. */
  readonly ended: Promise<CommandEnd>
  /** Asks the command to end and makes it do so shortly after. */
  stop(): Promise<CommandEnd>
  /** Fails when the command no longer reads. */
  write(text: string): Promise<void>
  closeInput(): void
  /** Where the command, or something that it started, listens now. */
  ports(): Promise<ListeningPort[]>
  /** The processes that may go on when this one is killed. */
  processes(): Promise<number[]>
  /** Makes one of these ports reachable for the person's programs until the command ends: under its own number if that is free. */
  publish(port: number): Promise<number>
}

export interface ListeningPort {
  readonly port: number
  /** Other computers could reach it, too. */
  readonly isExposed: boolean
}

export interface CommandEnd {
  /** Nothing when it was stopped. */
  readonly exitCode: number | null
  readonly stopped: boolean
  readonly output: string
  /** How many characters in the middle of the output were left out. */
  readonly omitted: number
  readonly durationMs: number
}
