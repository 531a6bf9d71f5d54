/*
 * Draws one tool step as a heading with icon, label and status, and below it the details. The
 * parent owns the open state, and the row reports changes through `onOpenChange`. Some controls
 * stand outside the details and are seen while the row is closed: moving a running command to the
 * background, notices of the sandbox and the way to the settings. The helpers at the end turn the
 * step into its label, status text and facts.
 */
import { type ReactNode, useId } from 'react'

import { activeToolLabel, toolDisplayName } from '#contract/tools/names.ts'
import type { Translator } from '#contract/text/translator.ts'

import { Icon } from '../../kit/Icon.tsx'
import { nameWhenCut } from '../../kit/nameWhenCut.ts'
import { useT } from '../../kit/texts.ts'
import { FileName } from '../../markdown/FileName.tsx'
import { displayToolTarget } from '../../wording/toolPaths.ts'
import { isPlanReadOnly, toolDenialReason, toolStatusKey, toolSummaryLabel } from '../../wording/toolSteps.ts'
import { RunLogButton } from '../log/RunLogViewer.tsx'
import { SandboxBlockLine } from '../notices/SandboxBlockLine.tsx'
import type { AgentWarning } from '../notices/stepNotices.ts'
import { useMessageScene } from '../scene.ts'
import { CommandOutput } from './CommandOutput.tsx'
import { ForegroundButton } from './ForegroundButton.tsx'
import { OpenFileButton } from './OpenFileButton.tsx'
import { OpenSettingsButton } from './OpenSettingsButton.tsx'
import { ReadMessagesSearchStep } from './ReadMessagesSearchStep.tsx'
import styles from './ToolCallRow.module.css'
import { toolIcon } from './toolIcon.ts'
import type { ToolStep } from './toolSteps.ts'

/**
 * Only these tools get the button that opens the written file, and only once their status is
 * `done`. A tool added here has to leave a `file.written` entry in the audit log, or the button
 * ends in an error.
 */
const WRITING: ReadonlySet<string> = new Set(['write_file', 'edit_file', 'office_create', 'office_edit'])

export interface ToolCallRowProps {
  step: ToolStep
  runId: string
  botId: string
  /** What the sandbox stopped in it. */
  notices?: readonly AgentWarning[] | undefined
  isOpen: boolean
  onOpenChange: (open: boolean) => void
  isFocused?: boolean | undefined
  /** The person has to decide about it, so there is nothing to close. */
  isForcedOpen?: boolean | undefined
  isExecuting?: boolean | undefined
  /** What the person was asked about it. */
  children?: ReactNode
}

/** One step of a Bot's work, with its details on request. */
export function ToolCallRow({ step, runId, botId, notices, isOpen, onOpenChange, isFocused, isForcedOpen, isExecuting, children }: ToolCallRowProps) {
  const t = useT()
  const details = useId()
  const { toolPaths } = useMessageScene()
  const { tool, number } = step
  // A call held back by plan mode gets the audit icon and its own status text, whatever its tool
  // and status are.
  const isPlanned = isPlanReadOnly(tool)
  // Three reasons can open the row, but only `isOpen` is kept by the parent. The button therefore
  // toggles `shows`, which is what the person sees.
  const shows = isOpen || isFocused || isForcedOpen
  // Hands the focus over to the parent's open state, so the row stays open when the focus moves on
  // to another step. Once `isOpen` is true this isn't called again.
  if (isFocused && !isOpen) onOpenChange(true)
  const target = step.target && displayToolTarget(tool.tool, step.target, toolPaths)
  const label = stepLabel(step, target, isExecuting ?? false, t)
  const heading = (
    <>
      <Icon name={isPlanned ? 'audit' : toolIcon(tool.tool)} size={14} className={styles['icon']} />
      <span className={styles['label']} onPointerEnter={nameWhenCut}>{t('tool.step', { ...label, step: number })}</span>
      <span className={styles['status']}>{statusText(step, isPlanned, t)}</span>
    </>
  )
  // The details element stays in the page while hidden, so that `aria-controls` has something to
  // point to. The parts behind `shows` are mounted only when the row opens; the search step, for
  // one, reads the run's log as soon as it mounts.
  return (
    <div data-tool-call-id={tool.toolCallId} data-status={tool.status} data-current={isExecuting || undefined} className={styles['row']}>
      {isForcedOpen ? (
        <div className={styles['heading']}>{heading}</div>
      ) : (
        <button type="button" aria-expanded={shows} aria-controls={details} className={styles['heading']} onClick={() => onOpenChange(!shows)}>
          {heading}
          <Icon name="chevronRight" size={12} className={styles['chevron']} />
        </button>
      )}
      {tool.tool === 'run_command' && tool.status === 'running' && <ForegroundButton botId={botId} runId={runId} toolCallId={tool.toolCallId} />}
      {notices?.map((notice) => <SandboxBlockLine key={notice.id} notice={notice} />)}
      {tool.settingsAction?.kind === 'open_settings' && <OpenSettingsButton page={tool.settingsAction.page} />}
      <div id={details} hidden={!shows} className={styles['details']}>
        {tool.codeAnalysis && <p>{t('tool.syntaxApproximateNote')}</p>}
        {tool.inputTranslation && <p>{t('tool.inputTranslation', { text: tool.inputTranslation })}</p>}
        {shows && tool.tool === 'run_command' && <CommandOutput step={step} runId={runId} />}
        {shows && tool.tool !== 'run_command' && step.target && <p className={styles['target']}><FileName name={step.target}>{step.target}</FileName></p>}
        {shows && tool.tool === 'read_messages' && tool.status === 'done' && <ReadMessagesSearchStep runId={runId} toolCallId={tool.toolCallId} />}
        {shows && WRITING.has(tool.tool) && tool.status === 'done' && <OpenFileButton botId={botId} runId={runId} toolCallId={tool.toolCallId} />}
        <Facts step={step} runId={runId} />
        {children}
      </div>
    </div>
  )
}

function stepLabel({ tool }: ToolStep, target: string | undefined, isExecuting: boolean, t: Translator): { action: string; target: string } {
  const own = toolSummaryLabel(tool)
  // While the step runs, the target is part of the action text, so it is returned empty and isn't
  // named twice. For a finished `read_file` with target `a.ts` and no summary label, the target is
  // ` a.ts`, with the space that parts it from the action.
  if (isExecuting) {
    return { action: own ? t('tool.executing', { action: own, target: '' }) : activeToolLabel(tool.tool, target, t), target: '' }
  }
  return { action: own ?? toolDisplayName(tool.tool, t), target: target && !own ? ` ${target}` : '' }
}

function statusText({ tool, approval }: ToolStep, isPlanned: boolean, t: Translator): string {
  if (isPlanned) return t('agentWork.planBlocked')
  // An empty `waitingFor` still means that the step waits, but for a bot whose name isn't known;
  // only undefined means that it doesn't wait.
  const waits = tool.status === 'running' && tool.waitingFor !== undefined
  const status = waits ? waitingText(tool.tool, tool.waitingFor ?? '', t) : t(toolStatusKey({ ...tool, approval }))
  // A waiting step gets no reason for a refusal.
  const reason = waits ? undefined : toolDenialReason({ ...tool, approval }, t)
  // The person's own refusal needs no other reason.
  return [...new Set([status, tool.codeAnalysis && t('tool.syntaxApproximate'), reason])].filter(Boolean).join(' · ')
}

function waitingText(tool: string, bot: string, t: Translator): string {
  // The text key is put together from parts, so these names have to match the texts. For
  // `review_start` without a bot name it becomes `tool.status.waitingReviewFolderUnknown`.
  const folder = tool === 'review_start' ? 'waitingReviewFolder' : 'waitingFolder'
  return bot ? t(`tool.status.${folder}`, { bot }) : t(`tool.status.${folder}Unknown`)
}

function Facts({ step: { tool, target }, runId }: { step: ToolStep; runId: string }) {
  const t = useT()
  const { exitCode, durationMs, toolCallId } = tool
  // Only null leaves a fact out. An exit code of 0 is shown, and so is a duration of 0 ms, as 0.0;
  // 1234 ms becomes 1.2.
  const facts = [
    exitCode !== null && t('tool.exit', { code: exitCode }),
    durationMs !== null && t('tool.duration', { seconds: (durationMs / 1000).toFixed(1) }),
  ].filter((fact) => fact !== false)
  // An exit code also gives a fact above, so the separator before the log button has text in front
  // of it.
  const hasLog = tool.tool === 'run_command' && exitCode !== null
  return (
    (facts.length > 0 || hasLog) && (
      <p className={styles['facts']}>
        {facts.join(' · ')}
        {hasLog && <> · <RunLogButton runId={runId} toolCallId={toolCallId} command={target ?? tool.summary} /></>}
      </p>
    )
  )
}
