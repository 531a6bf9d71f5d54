import type { Approval, ApprovalText } from '#contract/approvals/approval.ts'
import type { AuditDetail } from '#contract/audit/detail.ts'
import type { ModelPreference } from '#contract/providers/modelReference.ts'
import { ExecError } from '#platform/base/execError.ts'
import type { SandboxRules } from '#platform/sandbox/sandbox.ts'
import type { WebFetchOptions } from '#platform/web/webFetch.ts'
import type { DraftPayload } from '#store/drafts/draftPayload.ts'

/** All that a call touches, as its arguments say. The permissions judge each of these, and the tool gets leave for no others. */
export interface Wants {
  /** Files and folders as the model names them: absolute or relative to the main working folder, also outside of it. */
  readonly reads?: readonly string[]
  readonly writes?: readonly string[]
  /** Pages and services that it asks. With the operation "read" they are public pages, read without cookies. */
  readonly urls?: readonly string[]
  /** A search of the web, with the pages of all services that may be asked, one after the other. */
  readonly search?: { readonly query: string; readonly urls: readonly string[] }
  readonly command?: WantedCommand
  /** The person's secrets that it uses. */
  readonly secrets?: readonly { readonly name: string; readonly revision: number }[]
  /** A model that costs money each time. */
  readonly paidModel?: Pick<ModelPreference, 'provider' | 'id'>
  readonly connection?: WantedConnection
  /** Something that goes out through a connection: the person reads and may change it first. */
  readonly send?: WantedSend
  /** What the card says, where the rest of this doesn't tell a person enough. */
  readonly text?: { readonly zh: ApprovalText; readonly en: ApprovalText }
}

export interface WantedCommand {
  readonly line: string
  /** The main working folder, if not another. */
  readonly cwd?: string | undefined
  /** It goes on after the call. */
  readonly isBackground?: boolean | undefined
  /** It reaches the network although the line doesn't tell. */
  readonly usesNetwork?: boolean | undefined
  /** Where commands that the Bot left running here listen: it may reach them. */
  readonly servedPorts?: readonly number[] | undefined
  /** It is to run without the sandbox, which has stopped this same command before, or hasn't. */
  readonly outside?: { readonly wasStopped: boolean } | undefined
}

export interface WantedConnection {
  readonly connectorId: string
  readonly tool: string
  /** Of the tool's definition: what was allowed for good ends when it changes. */
  readonly definitionDigest: string
  /** Of the connection's settings. */
  readonly revision: number
  /** What the person has decided about it; absent: it is asked for at the Bot's first use. */
  readonly consent?: 'given' | 'each_time'
  /** What the person reads of it. */
  readonly display?: NonNullable<Approval['connectorConsent']>['display']
}

export interface WantedSend extends WantedConnection {
  readonly connectorName?: string
  /** Of the connection's list of tools, for which the call was made. */
  readonly catalogVersion: number
  /** In whose name. */
  readonly identity: 'user' | 'bot'
  /** The recipient or place, as a person would name it. */
  readonly target: string
  readonly args: DraftPayload['args']
  readonly content: string
  /** The argument that holds the content; null when it can't be told apart, and so not be changed. */
  readonly contentField: string | null
}

export interface CommandLeave {
  readonly cwd: string
  readonly rules: SandboxRules | undefined
  /** What runs in its place. */
  readonly line?: string
  /** Why it may run, and what it said it would touch: the activity log keeps it. */
  readonly record?: Pick<AuditDetail, 'programs' | 'commandReads' | 'commandWrites' | 'writeRoots' | 'policySteps' | 'risk'>
}

/** What a call got leave for. Tools go by these and not by their arguments, which may lead elsewhere by now. */
export interface Leave {
  /** Where one of the wanted paths, or one below it, really leads. Fails when that isn't what was allowed. */
  path(wanted: string): Promise<string>
  /** The rules for the wanted command, to start it with; `undefined` when the person agreed to run it without a sandbox. */
  command(): Promise<CommandLeave>
  /** The person's secrets that the command may be given. */
  readonly secrets: NonNullable<Wants['secrets']>
  /** For fetching the wanted addresses, and those they redirect to as far as these are allowed, too. */
  readonly web: Pick<WebFetchOptions, 'mayVisit' | 'approvedOrigins'>
  /**
   * Sends the content as the person left it, once. An `ExecError` says that nothing went out; after any other failure it
   * may have, and nobody tries again by themselves.
   */
  send<Result>(dispatch: (content: string) => Promise<Result>): Promise<Result>
}

const refuse = (): never => {
  throw new ExecError('authorization_changed')
}

/** The arguments ask for what isn't there. The model reads why. */
export class UnusableArguments extends Error {
  override readonly name = 'UnusableArguments'
}

/** For a call that needed none. */
export const noLeave: Leave = { path: async () => refuse(), command: async () => refuse(), secrets: [], web: { mayVisit: refuse }, send: async () => refuse() }
