/*
 * Renders the facts of a task as a description list, in one of two forms. With a brief, it shows
 * inputs, deliverables, checks, the folder and the steps that come next. Without one, it falls
 * back to what the task's handoff says about files, form, condition and checked items. The handoff
 * matters in the first form too, since its items explain why a check failed.
 */
import type { ReactNode } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { GroupTaskBrief } from '#contract/groups/brief.ts'
import type { GroupTask } from '#contract/groups/task.ts'

import { useT } from '../../kit/texts.ts'
import { deliveryItemRow } from '../../messages/receipts/sections.ts'
import styles from './GroupTasks.module.css'

export interface TaskBriefProps {
  task: GroupTask
  /** Of a step in a plan. */
  brief: GroupTaskBrief | null | undefined
  /**
   * Used only to turn the bot ids of step owners into names.
   */
  members: readonly Bot[]
}

/** What a member is to hand over, what it builds on, and how its work was found. */
export function TaskBrief({ task: { handoff }, brief, members }: TaskBriefProps) {
  const t = useT()
  // An id that isn't among the members becomes the general word for a member, so a step keeps a
  // readable owner.
  const nameOf = (botId: string): string => members.find(({ id }) => id === botId)?.name ?? t('group.member')
  const checked = handoff?.items ?? []
  if (!brief) {
    // Nothing is drawn if the handoff is missing or if all four of its parts are empty, which
    // avoids an empty list.
    if (!handoff || (handoff.files.length === 0 && !handoff.form && !handoff.condition && checked.length === 0)) return null
    return (
      <dl className={styles['facts']}>
        {handoff.files.length > 0 && <Fact name={t('group.brief.deliver')}>{handoff.files.map((path) => <dd key={path}><code>{path}</code></dd>)}</Fact>}
        {handoff.form && <Fact name={t('group.handoff.form')}><dd>{handoff.form}</dd></Fact>}
        {handoff.condition && <Fact name={t('group.handoff.condition')}><dd>{handoff.condition}</dd></Fact>}
        {checked.length > 0 && (
          <Fact name={t('group.brief.pass')}>
            {checked.map((item) => {
              // The item is worded by the same function as in the receipts of messages, so both
              // places describe a check alike.
              const { label, value } = deliveryItemRow(item, t)
              return <dd key={item.id}><span>{label}</span><span data-state={item.status}>{value}</span></dd>
            })}
          </Fact>
        )}
      </dl>
    )
  }
  // From here on there is a brief. Its groups are left out when empty, except for the folder,
  // which is shown in each case.
  const { inputFiles, inputs, deliverables, acceptance, folder, next } = brief
  /** Why a check failed, in place of that it did. */
  const foundOf = ({ id, state }: GroupTaskBrief['acceptance'][number]): string => {
    // Joined by id: a failed check c1 takes its wording from the handoff's item c1. A check in
    // another state, or a failed one without such an item, gets the general text for its state.
    const item = state === 'fail' ? checked.find((known) => known.id === id) : undefined
    return item ? (deliveryItemRow(item, t).value ?? '') : t(`group.brief.state.${state}`)
  }
  return (
    <dl className={styles['facts']}>
      {inputFiles.length + inputs.length > 0 && (
        <Fact name={t('group.brief.uses')}>
          {inputFiles.map(({ path, from }) => <dd key={`${from.stepId} ${path}`}><span>{t('group.brief.from', { path, name: nameOf(from.ownerBotId) })}</span></dd>)}
          {inputs.map(({ name, value }) => <dd key={name}><span>{name}</span><span>{value}</span></dd>)}
        </Fact>
      )}
      {deliverables.length > 0 && (
        <Fact name={t('group.brief.deliver')}>
          {deliverables.map(({ id, path, delivered }) => <dd key={id}><code>{path}</code><span data-state={delivered ? 'pass' : undefined}>{t(delivered ? 'group.brief.delivered' : 'group.brief.notYet')}</span></dd>)}
        </Fact>
      )}
      {acceptance.length > 0 && (
        <Fact name={t('group.brief.pass')}>
          {acceptance.map((check) => (
            <dd key={check.id}>
              <span>{check.text || [check.deliverable, t(`group.plan.check.${check.check}`)].filter(Boolean).join(' · ')}</span>
              <span data-state={check.state}>{foundOf(check)}</span>
            </dd>
          ))}
        </Fact>
      )}
      <Fact name={t('group.brief.where')}><dd title={folder.path}><span>{folder.label}</span>{brief.workspace === 'own' && <span>{t('group.plan.workspace.own')}</span>}</dd></Fact>
      {next.length > 0 && <Fact name={t('group.brief.next')}>{next.map(({ stepId, title, ownerBotId }) => <dd key={stepId}><span>{title}</span><span>{nameOf(ownerBotId)}</span></dd>)}</Fact>}
    </dl>
  )
}

/**
 * The children must be `dd` elements, since they stand beside the `dt` in a `div`, the one wrapper
 * that HTML allows for such a group inside a `dl`.
 */
const Fact = ({ name, children }: { name: string; children: ReactNode }) => <div><dt>{name}</dt>{children}</div>
