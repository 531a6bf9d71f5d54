import type { Grant, GrantScope } from '#contract/approvals/grant.ts'
import type { PolicyStep, Risk } from '#contract/approvals/policy.ts'
import type { PolicyReason } from '#contract/approvals/reasons.ts'
import type { Category } from '#contract/permissions/category.ts'
import type { Isolation, PermissionsSettings } from '#contract/permissions/settings.ts'
import type { CommandAnalysis } from '#platform/commandLine/analyze.ts'

import type { WantedCommand, WantedConnection, WantedSend } from '../../tools/wants.ts'
import type { DockerCommand } from './dockerCommand.ts'
import type { Exceptions, Programs } from './exceptions.ts'
import type { Place } from './places.ts'
import type { SshCommand } from './sshCommand.ts'

interface CommandAct {
  readonly kind: 'command'
  readonly line: string
  readonly cwd: string
  /** The working folder around `cwd`. */
  readonly root: string | undefined
  readonly analysis: CommandAnalysis
  /** What it reads and changes outside of the working folders, as the sandbox would have to open it. */
  readonly outsideReads: readonly string[]
  readonly outsideWrites: readonly string[]
  readonly closed: readonly string[]
  readonly removesRoot: boolean
  readonly isBackground: boolean
  readonly usesNetwork: boolean
  readonly servedPorts: readonly number[]
  readonly outside: WantedCommand['outside']
  readonly ssh: SshCommand | undefined
  readonly docker: DockerCommand | undefined
}

/** Where the person's own programs listen that a command wants to reach. */
export interface LocalService extends Programs {
  /** Each as "host:port". */
  readonly targets: readonly string[]
}

interface SiteAct {
  readonly kind: 'site'
  readonly origin: string
  readonly host: string
  readonly isPublic: boolean
  readonly onlyReads: boolean
  /** Of this computer, when a command names it. */
  readonly service?: LocalService
  /** The words that it is asked to search for. */
  readonly query?: string
}

/** One thing that a call touches, by what it really is and not by what it is called. */
export type Act = { readonly category: Category } & (
  | { readonly kind: 'action' }
  | { readonly kind: 'read' | 'write'; readonly path: string; readonly place: Place; /** The working folder around it. */ readonly root: string | undefined }
  | SiteAct
  | CommandAct
  | { readonly kind: 'secret'; readonly name: string; readonly revision: number }
  | { readonly kind: 'paidModel'; readonly provider: string; readonly model: string }
  | ({ readonly kind: 'connection' } & WantedConnection)
  | ({ readonly kind: 'send'; readonly targetDigest: string } & WantedSend)
)
export type ActOf<Kind extends Act['kind']> = Extract<Act, { kind: Kind }>

/** Something that was allowed beforehand. */
export type Allowance = Pick<Grant, 'category' | 'scope'>

/** All that decides about an act besides the act itself. */
export interface Circumstances {
  readonly settings: Pick<PermissionsSettings, 'levels' | 'network'>
  /** Where a category's level comes from. */
  readonly sources: Readonly<Partial<Record<Category, 'bot' | 'group'>>>
  readonly grants: readonly Allowance[]
  /** What the person allowed a routine when saving it. */
  readonly preauthorized: readonly Allowance[]
  /** Sites that may be read for the rest of the conversation, or all public ones for the task. */
  readonly readableSites: ReadonlySet<string> | 'public'
  readonly isolation: Isolation
  readonly exceptions: Exceptions
  readonly isPlanning: boolean
  /** The call changes nothing, whatever its arguments are. */
  readonly onlyReads: boolean
  readonly autoApproves: boolean
  readonly isMainBot: boolean
  /** The person has chosen who searches the web for Bots. */
  readonly maySearch: boolean
  readonly confirmsEverySend: boolean
}

/** A decision and how it came about. */
export interface Judgement {
  readonly decision: 'allow' | 'ask' | 'deny'
  /** The code of the step that decided. */
  readonly reason: PolicyReason
  readonly risk: Risk
  readonly category: Category
  readonly explanation: readonly PolicyStep[]
  /** What the person could allow for good. */
  readonly grantScope?: GrantScope | undefined
  /** The conversation's automatic approval let it through. */
  readonly isAutoApproved: boolean
}
