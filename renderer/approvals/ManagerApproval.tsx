/*
 * Shows a request of the main Bot with its facts, an optional checkbox for remembering, and the
 * two answers. The title, lead and facts come from the approval in the current language, while
 * `useAnswer` sends the answer and tells when one is under way. The checkbox is local state that
 * takes effect only when the person allows.
 */
import { useState } from 'react'

import { isVeskManagerCategory } from '#contract/permissions/category.ts'

import { useNow } from '../common/useNow.ts'
import { Button } from '../kit/Button.tsx'
import type { IconName } from '../kit/Icon.tsx'
import { useTexts } from '../kit/texts.ts'
import { approvalDeadline, approvalText } from '../wording/approvalDeadline.ts'
import styles from './ApprovalCard.module.css'
import { Answers, CardHeader } from './cardParts.tsx'
import { Facts } from './Facts.tsx'
import type { RequestProps } from './StandardApproval.tsx'
import { useAnswer } from './useAnswer.ts'

/**
 * Categories that aren't listed here get the `users` icon.
 */
const icons: Readonly<Partial<Record<string, IconName>>> = { work_dispatch: 'send', vesk_repair: 'shield', settings_change: 'settings' }

/** What the main Bot wants to change about Bots, groups and the application itself. */
export function ManagerApproval({ approval, refresh, inbox }: RequestProps) {
  const { language, t } = useTexts()
  const answering = useAnswer(approval, refresh)
  const [remember, setRemember] = useState(false)
  const deadline = approvalDeadline(approval, useNow(true))
  const { title, lead, facts } = approvalText(approval, language)
  // Once no time remains, the checkbox disappears. The allow button combines this with `remember`,
  // so a box that was ticked earlier can't send a lasting permission after that.
  const canRemember = approval.canRemember && deadline.remaining > 0
  const { category } = approval
  return (
    <>
      {!inbox && <CardHeader icon={icons[category] ?? 'users'} title={title} />}
      {lead && <p className={styles['note']}>{lead}</p>}
      <Facts approval={approval} facts={facts} />
      {canRemember && isVeskManagerCategory(category) && (
        <label className={styles['check']}>
          <input type="checkbox" checked={remember} disabled={answering.busy} onChange={({ target }) => setRemember(target.checked)} />
          {t(`approval.veskRemember.${category}`)}
        </label>
      )}
      <Answers {...answering} deadline={deadline} deny={{ label: t('approval.deny'), run: () => answering.answer('deny') }}>
        <Button loading={answering.busy} disabled={deadline.expired} onClick={() => void answering.answer('allow', { remember: canRemember && remember })}>
          {t('approval.allow')}
        </Button>
      </Answers>
    </>
  )
}
