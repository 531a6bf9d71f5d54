/*
 * Shows one dialog for two ways to a group, each with a hook of its own: useReadyGroup for a group
 * that comes with its members, useNewGroup for one of the person's own Bots. As long as
 * ready.group is set, its preview replaces the choice, and leave leads back. Otherwise the ready
 * groups are listed, with the form below them if there are at least two Bots. The footer follows
 * the same three cases: create the ready group, submit the form, or go and make another Bot.
 */
import { useId } from 'react'

import type { TextKey } from '#contract/text/dictionary.ts'

import { useNavigation } from '../base/navigation.ts'
import { Button } from '../kit/Button.tsx'
import { Overlay } from '../kit/dialog/Overlay.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import { useBuiltinCatalog } from '../roles/useBuiltinCatalog.ts'
import styles from './NewGroup.module.css'
import { NewGroupForm } from './NewGroupForm.tsx'
import { ReadyGroupMembers } from './ReadyGroupMembers.tsx'
import { ReadyGroups } from './ReadyGroups.tsx'
import { type NewGroup, useNewGroup } from './useNewGroup.ts'
import { useReadyGroup } from './useReadyGroup.ts'

/** Lets several Bots work together in one conversation: the person's own, or a group that comes with its members. */
export function NewGroupDialog({ close }: { close: () => void }) {
  const t = useT()
  // Ties the form to its submit button, which sits in the footer outside of it and finds it
  // through the form attribute. The hint on what is missing derives its id from this one.
  const id = useId()
  const { showDialog } = useNavigation()
  const { catalog, error: isUnreadable, reload } = useBuiltinCatalog()
  const ready = useReadyGroup()
  const group = useNewGroup()
  const { members } = group
  // Either way blocks the whole dialog, so that the two can't create something at the same time.
  const busy = group.busy || ready.busy
  // Only one problem is shown. Where both ways have one, that of the person's own group wins.
  const error = group.error ?? ready.error
  const isUncertain = error === 'workspace.createUncertain'
  // Disables the submit button and, beside it, tells why; the button also refers to the text as
  // its description.
  const missing = missingOf(group)
  // With one Bot or none there is no group to put together, so the form gives way to a hint and
  // the footer offers a new Bot.
  const canChoose = group.bots.length > 1
  return (
    <Overlay
      title={ready.group?.name ?? t('workspace.newGroup')}
      icon="users"
      tone="teal"
      busy={busy}
      close={close}
      footer={
        ready.group ? (
          <>
            <Button variant="ghost" disabled={busy} className={styles['back']} onClick={ready.leave}>
              <Icon name="back" size={16} />
              {t('common.back')}
            </Button>
            <Button key="ready" autoFocus loading={busy} disabled={isUncertain} onClick={() => void ready.create()}>{t('workspace.createGroup')}</Button>
          </>
        ) : canChoose ? (
          <>
            {missing && <span id={`${id}-missing`} className={styles['missing']}>{t(missing)}</span>}
            <Button type="submit" form={id} loading={group.busy} disabled={missing !== undefined || busy} aria-describedby={missing && `${id}-missing`}>
              {t(members.length > 1 ? 'workspace.createGroupCount' : 'workspace.createGroup', { count: members.length })}
            </Button>
          </>
        ) : (
          <Button variant="secondary" disabled={busy} onClick={() => showDialog({ owner: 'new-chat', key: crypto.randomUUID(), state: { kind: 'bot' } })}>
            <Icon name="plus" size={16} />
            {t('workspace.newBot')}
          </Button>
        )
      }
    >
      {ready.group ? (
        <ReadyGroupMembers group={ready.group} bots={ready.bots} roles={catalog?.roles ?? []} />
      ) : (
        <div className={styles['ways']}>
          {!canChoose && <p className={styles['hint']}>{t('workspace.groupNeedsBots')}</p>}
          <ReadyGroups catalog={catalog} error={isUnreadable} reload={reload} isShort={canChoose} disabled={busy} choose={(templateId) => void ready.choose(templateId)} />
          {canChoose && (
            <section className={styles['own']}>
              <h3>{t('workspace.ownMembers')}</h3>
              <p className={styles['hint']}>{t('workspace.groupHint')}</p>
              <NewGroupForm id={id} group={group} disabled={busy} />
            </section>
          )}
        </div>
      )}
      {error && <p role={isUncertain ? 'status' : 'alert'} className={styles['problem']}>{t(error)}</p>}
      {isUncertain && (
        <Button
          variant="secondary"
          onClick={() => {
            close()
            // Not awaited: the dialog is closed at once, and the list is brought up to date behind
            // it, where the person can look whether the group exists.
            void group.refresh()
          }}
        >
          {t('workspace.refresh')}
        </Button>
      )}
    </Overlay>
  )
}

/** Why the group can't be made yet. */
function missingOf({ isUncertain, members, coordinator }: NewGroup): TextKey | undefined {
  // The order decides which reason is shown, as there is room for one. An uncertain outcome comes
  // first, since no change to the form settles it. The coordinator is asked for only from two
  // members on.
  if (isUncertain) return 'workspace.checkList'
  if (members.length < 2) return 'workspace.groupMinimum'
  return coordinator ? undefined : 'workspace.groupCoordinatorRequired'
}
