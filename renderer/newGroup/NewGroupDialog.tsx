import { useId } from 'react'

import type { TextKey } from '#contract/text/dictionary.ts'

import { BotAvatar } from '../kit/Avatar.tsx'
import { Button } from '../kit/Button.tsx'
import { Overlay } from '../kit/dialog/Overlay.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import { MemberPicker } from './MemberPicker.tsx'
import styles from './NewGroup.module.css'
import { type NewGroup, useNewGroup } from './useNewGroup.ts'

/** Lets several Bots work together in one conversation. */
export function NewGroupDialog({ close }: { close: () => void }) {
  const t = useT()
  const id = useId()
  const group = useNewGroup()
  const { members, coordinator, coordinators, busy, error, isUncertain } = group
  const missing = missingOf(group)
  return (
    <Overlay
      title={t('workspace.newGroup')}
      icon="users"
      tone="teal"
      busy={busy}
      close={close}
      footer={
        <>
          {missing && <span id={`${id}-missing`} className={styles['missing']}>{t(missing)}</span>}
          <Button type="submit" form={id} loading={busy} disabled={missing !== undefined} aria-describedby={missing && `${id}-missing`}>
            {t(members.length > 1 ? 'workspace.createGroupCount' : 'workspace.createGroup', { count: members.length })}
          </Button>
        </>
      }
    >
      <form
        id={id}
        className={styles['form']}
        onSubmit={(event) => {
          event.preventDefault()
          void group.create()
        }}
      >
        <p className={styles['hint']}>{t('workspace.groupHint')}</p>
        <MemberPicker {...group} coordinatorId={members.length > 1 ? coordinator?.id : undefined} disabled={busy} />
        {coordinators.length > 1 && (
          <fieldset disabled={busy} className={styles['coordinator']}>
            <legend>{t('workspace.coordinator')}</legend>
            {members.length > coordinators.length && <p>{t('media.coordinator')}</p>}
            {coordinators.map((bot) => (
              <label key={bot.id}>
                <input type="radio" name={`${id}-coordinator`} checked={bot === coordinator} onChange={() => group.choose(bot.id)} />
                <BotAvatar bot={bot} size={24} label="" />
                <span>{bot.name}</span>
              </label>
            ))}
          </fieldset>
        )}
        {members.length > 1 && (
          <TextField
            label={t('workspace.groupName')}
            placeholder={members.map(({ name }) => name).join('、')}
            maxLength={200}
            readOnly={busy}
            value={group.name}
            onChange={({ target }) => group.setName(target.value)}
          />
        )}
      </form>
      {error && <p role={isUncertain ? 'status' : 'alert'} className={styles['problem']}>{t(error)}</p>}
      {isUncertain && (
        <Button
          variant="secondary"
          onClick={() => {
            close()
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
  if (isUncertain) return 'workspace.checkList'
  if (members.length < 2) return 'workspace.groupMinimum'
  return coordinator ? undefined : 'workspace.groupCoordinatorRequired'
}
