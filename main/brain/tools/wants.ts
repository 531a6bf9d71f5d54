import type { ApprovalText } from '#contract/approvals/approval.ts'
import type { ModelPreference } from '#contract/providers/modelReference.ts'
import { ExecError } from '#platform/base/execError.ts'
import type { SandboxRules } from '#platform/sandbox/sandbox.ts'
import type { WebFetchOptions } from '#platform/web/webFetch.ts'

/** All that a call touches, as its arguments say. The permissions judge each of these, and the tool gets leave for no others. */
export interface Wants {
  /** Files and folders as the model names them: absolute or relative to the main working folder, also outside of it. */
  readonly reads?: readonly string[]
  readonly writes?: readonly string[]
  /** Pages and services that it asks. With the operation "read" they are public pages, read without cookies. */
  readonly urls?: readonly string[]
  readonly command?: WantedCommand
  /** The person's secrets that it uses. */
  readonly secrets?: readonly { readonly name: string; readonly revision: number }[]
  /** A model that costs money each time. */
  readonly paidModel?: Pick<ModelPreference, 'provider' | 'id'>
  readonly connection?: WantedConnection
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
}

export interface WantedConnection {
  readonly connectorId: string
  readonly tool: string
  /** Of the tool's definition: what was allowed for good ends when it changes. */
  readonly definitionDigest: string
}

/** What a call got leave for. Tools go by these and not by their arguments, which may lead elsewhere by now. */
export interface Leave {
  /** Where one of the wanted paths, or one below it, really leads. Fails when that isn't what was allowed. */
  path(wanted: string): Promise<string>
  /** The rules for the wanted command, to start it with; `undefined` when the person agreed to run it without a sandbox. */
  command(): Promise<{ readonly cwd: string; readonly rules: SandboxRules | undefined }>
  /** For fetching the wanted addresses, and those they redirect to as far as these are allowed, too. */
  readonly web: Pick<WebFetchOptions, 'mayVisit' | 'approvedOrigins'>
}

const refuse = (): never => {
  throw new ExecError('authorization_changed')
}

/** For a call that needed none. */
export const noLeave: Leave = { path: async () => refuse(), command: async () => refuse(), web: { mayVisit: refuse } }
