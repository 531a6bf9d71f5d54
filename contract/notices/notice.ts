import * as z from 'zod'

import { countSchema, IdSchema, nameSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { MAX_PATH_LENGTH } from '../common/path.ts'
import { datetime } from '../common/time.ts'
import { ComputerAppSchema } from '../computer/app.ts'
import { ComputerFailureCodeSchema } from '../computer/failure.ts'
import { ConnectionAvailabilitySchema, ConnectionTargetSchema } from '../connectors/availability.ts'
import { AutoCheckCommandsSchema, AutoCheckRoundsSchema, MAX_CHECK_COMMANDS } from '../execution/autoCheck.ts'
import { RunnerLocationSchema } from '../execution/location.ts'
import { DomainSchema } from '../permissions/network.ts'
import { SandboxBlockKindSchema } from '../permissions/sandboxBlock.ts'
import { DispatchModelSwitchSchema } from '../providers/modelSwitch.ts'

const notice = { id: IdSchema, conversationId: IdSchema, botId: IdSchema, createdAt: datetime }
const ofRun = { ...notice, runId: IdSchema }

/** Written by a model or another program: shown as plain text and never acted on. */
const untrusted = z.string().check(maxLength(500)).optional()

const proposal = { ...ofRun, status: z.enum(['pending', 'accepted', 'declined']), note: untrusted }

const commandIndex = z.int().min(0).max(MAX_CHECK_COMMANDS - 1)

const autoCheck = z.strictObject({
  ...ofRun,
  kind: z.literal('auto_check'),
  status: z.enum(['running', 'passed', 'failed', 'timeout', 'blocked', 'stopped']),
  /** The surroundings of the check failed, not what it checked. */
  failureKind: z.literal('environment').optional(),
  commands: AutoCheckCommandsSchema,
  /** Commands whose result of the same run was taken over. */
  reusedChecks: z
    .array(z.strictObject({ index: commandIndex, toolCallId: z.string().min(1).check(maxLength(300)) }))
    .max(MAX_CHECK_COMMANDS)
    .optional(),
  failedIndex: commandIndex.optional(),
  /** 0 is the check right after the turn, the others follow a fix. */
  round: AutoCheckRoundsSchema,
  maxRounds: AutoCheckRoundsSchema,
  durationMs: countSchema.optional(),
  exitCode: z.int().nullable().optional(),
  /** The end of the failing command's output, without secrets. */
  tail: z.string().check(maxLength(8000)).optional(),
  /** The output went back to the Bot. */
  followUp: z.boolean().optional(),
  /** No round is left: the person takes over. */
  limitReached: z.boolean().optional(),
})

/** A step on the desktop that needs the person for a moment. */
export const ComputerHandoffNoticeSchema = z.strictObject({
  ...ofRun,
  kind: z.literal('computer_handoff'),
  tool: z.string().regex(/^[a-z_]{1,40}$/),
  app: ComputerAppSchema,
  code: ComputerFailureCodeSchema,
  detail: untrusted,
  message: z.enum([
    'accessibility',
    'screen_recording',
    'screen_recording_not_effective',
    'open_window',
    'window_minimized',
    'window_other_space',
    'window_covered',
    'window_other',
    'retry_limit',
  ]),
  platform: z.enum(['darwin', 'win32', 'linux']),
  status: z.enum(['pending', 'continued', 'declined', 'timeout', 'cancelled']),
  expiresAt: datetime,
  resolvedAt: datetime.optional(),
})
export type ComputerHandoffNotice = z.infer<typeof ComputerHandoffNoticeSchema>

/** A program on this computer that a run missed. */
export const ChatDependencySchema = z.enum([
  'git',
  'libreoffice_missing',
  'libreoffice_platform_unsupported',
  'libreoffice_isolation_unavailable',
  'libreoffice_cleanup_unconfirmed',
  'libreoffice_timeout',
  'libreoffice_failed',
  'linux_bubblewrap_missing',
  'linux_socat_missing',
  'linux_userns_restricted',
])
export type ChatDependency = z.infer<typeof ChatDependencySchema>

const agentWarning = z.strictObject({
  ...ofRun,
  kind: z.literal('agent_warning'),
  agent: z.string().min(1).check(maxLength(60)).optional(),
  text: z.string().min(1).check(maxLength(300)),
  /** A skill whose runtime has to be prepared. */
  skillRuntime: z
    .strictObject({
      runtime: z.enum(['python', 'node']).optional(),
      skillId: IdSchema,
      groupId: IdSchema.optional(),
      name: z.string().min(1).check(maxLength(80)),
    })
    .optional(),
  dependency: ChatDependencySchema.optional(),
  /** What the sandbox stopped. */
  sandbox: z
    .strictObject({
      toolCallId: nameSchema.optional(),
      kind: SandboxBlockKindSchema,
      rule: z.string().min(1).check(maxLength(128)),
      target: z.string().min(1).check(maxLength(256)),
      program: z.string().min(1).check(maxLength(128)).optional(),
      approvalId: IdSchema.optional(),
      approvalToolCallId: nameSchema.optional(),
      /** A public site that may be allowed, and until when the step can be tried again. */
      website: z
        .strictObject({ domain: DomainSchema, groupId: IdSchema.optional(), retryUntil: datetime.optional() })
        .optional(),
    })
    .optional(),
})

/** A fact about the work around a run, told between the messages; a change sends it again under the same id. */
export const ChatNoticeSchema = z.discriminatedUnion('kind', [
  z.looseObject({
    ...notice,
    ...DispatchModelSwitchSchema.shape,
    kind: z.literal('dispatch_model_switch'),
    dispatchId: IdSchema,
  }),
  z.strictObject({
    ...ofRun,
    kind: z.literal('connection_needed'),
    target: ConnectionTargetSchema,
    availability: ConnectionAvailabilitySchema,
  }),
  /** The person took over the Bot's browser and gave it back; only the names of the sites are kept. */
  z.strictObject({
    ...notice,
    kind: z.literal('browser_handback'),
    durationMs: countSchema,
    domains: z.array(DomainSchema).max(3),
    signedIn: z.array(DomainSchema).min(1).max(3).optional(),
  }),
  autoCheck,
  z.strictObject({
    ...proposal,
    kind: z.literal('auto_check_proposal'),
    commands: AutoCheckCommandsSchema,
    folderName: z.string().check(maxLength(400)),
  }),
  ComputerHandoffNoticeSchema,
  z.strictObject({ ...ofRun, kind: z.literal('attachment_delivery_missing') }),
  z.strictObject({ ...notice, kind: z.literal('browser_extension') }),
  z.strictObject({
    ...proposal,
    kind: z.literal('workplace_move_proposal'),
    location: RunnerLocationSchema,
    /** At the time of the proposal. */
    runnerName: z.string().check(maxLength(200)),
    path: z.string().min(1).check(maxLength(MAX_PATH_LENGTH)),
  }),
  /** The automatic rounds of a run came to their end. */
  z.strictObject({
    ...ofRun,
    kind: z.literal('continuation_stopped'),
    reasonCode: z.enum(['round_limit', 'no_progress', 'authority_narrowed', 'restart_dropped']),
    used: countSchema,
  }),
  z.strictObject({
    ...notice,
    kind: z.literal('group_verification'),
    reason: z.enum(['choose_reviewer', 'direct_completion', 'paused', 'round_limit', 'unavailable']),
  }),
  agentWarning,
])
export type ChatNotice = z.infer<typeof ChatNoticeSchema>

export const ChatDependencyNoticeSchema = z.strictObject({
  id: IdSchema,
  conversationId: IdSchema,
  runId: IdSchema,
  dependency: ChatDependencySchema,
  createdAt: datetime,
})
export type ChatDependencyNotice = z.infer<typeof ChatDependencyNoticeSchema>
