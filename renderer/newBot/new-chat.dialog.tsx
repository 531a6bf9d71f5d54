/*
 * Opens the dialog for a new group or a new Bot, as `state.kind` says. For a Bot, one overlay
 * holds the role browser, the form for a role, the form for one's own description and the preview
 * of a team file; `role`, `isCustom` and `file.preview` decide what shows, and with none of them
 * set it is the browser. The hooks behind these views are called here, above them, so the footer
 * can read their state and start the creation.
 */
import { useId, useState } from 'react'

import type { TextKey } from '#contract/text/dictionary.ts'

import type { DialogProps } from '../base/navigation.ts'
import { Button } from '../kit/Button.tsx'
import { Overlay } from '../kit/dialog/Overlay.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import { NewGroupDialog } from '../newGroup/NewGroupDialog.tsx'
import { RoleBrowser } from '../roles/RoleBrowser.tsx'
import { TeamFile } from '../teams/TeamFile.tsx'
import { useTeamFile } from '../teams/useTeamFile.ts'
import { CustomBotForm } from './CustomBotForm.tsx'
import styles from './NewBot.module.css'
import { RoleBotForm } from './RoleBotForm.tsx'
import { useNewBot } from './useNewBot.ts'
import { useRoleBot } from './useRoleBot.ts'

/** Makes somebody new to talk to. */
export const Dialog = ({ state, close }: DialogProps<'new-chat'>) => (state.kind === 'group' ? <NewGroupDialog close={close} /> : <NewBotDialog close={close} />)

/** Makes a Bot from a role, or from a few words about what it is for. */
function NewBotDialog({ close }: { close: () => void }) {
  const t = useT()
  // Shared by both forms and the footer's submit button. A team file has no form, so there the
  // button calls `file.create` itself.
  const formId = useId()
  const custom = useNewBot()
  const fromRole = useRoleBot()
  const file = useTeamFile()
  const { role } = fromRole
  const [isCustom, setIsCustom] = useState(false)
  // One hook at work makes the whole overlay busy, so the back button can't take away a view whose
  // request is still under way.
  const busy = custom.busy || fromRole.busy || file.busy
  // Only one's own description can lack several things and gets a reason beside the button; for a
  // role the button just waits for a name that isn't blank.
  const missing = isCustom ? missingOf(custom) : undefined
  // Resets all that can hide the browser, whichever was set. The texts in `custom` aren't touched
  // here.
  const back = (): void => {
    setIsCustom(false)
    fromRole.choose(undefined)
    file.leave()
  }
  return (
    <Overlay
      title={t('workspace.newBot')}
      icon="bot"
      tone="violet"
      busy={busy}
      close={close}
      footer={
        role || isCustom || file.preview ? (
          <>
            <Button variant="ghost" disabled={busy} className={styles['back']} onClick={back}>
              <Icon name="back" size={16} />
              {t('builtin.role.back')}
            </Button>
            {missing && <span id={`${formId}-missing`} className={styles['missing']}>{t(missing)}</span>}
            <Button
              {...(file.preview ? { onClick: () => void file.create() } : { type: 'submit', form: formId })}
              loading={busy}
              disabled={missing !== undefined || (role && !fromRole.name.trim())}
              aria-describedby={missing && `${formId}-missing`}
            >
              {t('workspace.createStart')}
            </Button>
          </>
        ) : (
          <div className={styles['aside']}>
            <Button variant="secondary" disabled={busy} onClick={() => setIsCustom(true)}>
              <Icon name="edit" size={16} />
              {t('builtin.role.custom')}
            </Button>
            <Button variant="ghost" loading={file.busy} onClick={() => void file.choose()}>{t('teams.choose')}</Button>
          </div>
        )
      }
    >
      {isCustom && <CustomBotForm id={formId} bot={custom} close={close} />}
      {role && <RoleBotForm key={role.id} id={formId} role={role} bot={fromRole} />}
      {file.preview && <TeamFile preview={file.preview} />}
      {file.error && <p role="alert" className={styles['problem']}>{t(file.error)}</p>}
      {/* Whoever comes back finds the search and the shelf as they were. */}
      <div hidden={isCustom || role !== undefined || file.preview !== undefined}>
        <RoleBrowser onPick={fromRole.choose} />
      </div>
    </Overlay>
  )
}

/** Why the Bot can't be made yet. */
function missingOf({ isUncertain, description, selected, catalog }: ReturnType<typeof useNewBot>): TextKey | undefined {
  // Comes first because the Bot may already exist: the button stays disabled, so that another
  // press doesn't make a second one, whatever the fields hold.
  if (isUncertain) return 'workspace.checkList'
  if (!description.trim()) return 'workspace.jobRequired'
  // While the catalog loads, a model may still turn up, so its absence isn't reported yet. Once
  // loading has ended without one, it is.
  return selected || catalog.loading ? undefined : 'models.selectModel'
}
