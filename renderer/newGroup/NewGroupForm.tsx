/*
 * Draws the form of a group without keeping any state: the members, the coordinator and the name
 * all live in the group passed in, and each input reports back to it. Coordinator and name appear
 * only once there is something to decide.
 */
import { BotAvatar } from '../kit/Avatar.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import { MemberPicker } from './MemberPicker.tsx'
import styles from './NewGroup.module.css'
import type { NewGroup } from './useNewGroup.ts'

/** A group out of the person's own Bots. */
export function NewGroupForm({ id, group, disabled }: { id: string; group: NewGroup; disabled: boolean }) {
  const t = useT()
  // Members may outnumber coordinators, as not each of them has to be able to coordinate; a note
  // then explains the gap. With a single candidate there is nothing to choose, so the radio
  // buttons are left out.
  const { members, coordinator, coordinators } = group
  return (
    <form
      id={id}
      className={styles['form']}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        void group.create()
      }}
    >
      <MemberPicker {...group} coordinatorId={members.length > 1 ? coordinator?.id : undefined} disabled={disabled} />
      {coordinators.length > 1 && (
        <fieldset disabled={disabled} className={styles['coordinator']}>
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
          readOnly={disabled}
          value={group.name}
          onChange={({ target }) => group.setName(target.value)}
        />
      )}
    </form>
  )
}
