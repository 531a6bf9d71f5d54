/*
 * Shows what a role brings with it, and takes a name and something extra for the Bot made from it.
 * Persona, norms, permissions and model are there to read; just the name and the extra text can be
 * changed. Both are held in `bot`, the state of `useRoleBot`, so typing goes through `bot.write`
 * and submitting through `bot.create`.
 */
import type { BuiltinRoleView } from '#contract/builtin/role.ts'

import { useSettings } from '../base/settings.ts'
import { modelKey } from '../common/modelKey.ts'
import { useCatalog } from '../common/useCatalog.ts'
import { Chip } from '../kit/Chip.tsx'
import { TextArea } from '../kit/TextArea.tsx'
import { TextField } from '../kit/TextField.tsx'
import { Markdown } from '../markdown/Markdown.tsx'
import { permissionItems } from '../roles/permissionItems.ts'
import { RoleAvatar } from '../roles/RoleAvatar.tsx'
import styles from './NewBot.module.css'
import type { useRoleBot } from './useRoleBot.ts'

interface RoleBotFormProps {
  /**
   * Ties the form to the submit button in the dialog's footer, which lies outside it.
   */
  id: string
  role: BuiltinRoleView
  bot: ReturnType<typeof useRoleBot>
}

/** What a Bot made from the role is like, with what the person adds to it. */
export function RoleBotForm({ id, role, bot }: RoleBotFormProps) {
  const { t, settings } = useSettings()
  const { models } = useCatalog()
  const preset = settings?.defaultModel
  // The settings hold only a reference, so the name to show is looked up in the catalog. While the
  // catalog loads, or if it doesn't list the model, this is undefined and a general label stands
  // in for the name.
  const model = preset && models.find((known) => modelKey(known) === modelKey(preset))
  // Each text is also the key of its chip, so no two may be alike. An empty list shows a sentence
  // in place of the chips.
  const rights = permissionItems(role, t)
  // This error goes to the name field, with the trimmed name in its text, and is left out of the
  // alert at the bottom so that it isn't told twice.
  const isNameTaken = bot.error === 'builtin.custom.nameTaken'
  return (
    <form
      id={id}
      className={styles['form']}
      onSubmit={(event) => {
        event.preventDefault()
        void bot.create()
      }}
    >
      <header className={styles['role']}>
        <RoleAvatar role={role} size={64} />
        <div>
          <h3>{role.name}</h3>
          <p>{role.summary}</p>
        </div>
      </header>
      <TextField
        autoFocus
        required
        label={t('builtin.role.name')}
        maxLength={200}
        readOnly={bot.busy}
        {...(isNameTaken && { error: t('workspace.nameTaken', { name: bot.name.trim() }) })}
        value={bot.name}
        onChange={({ target }) => bot.write({ name: target.value })}
      />
      <TextArea
        rows={2}
        label={t('builtin.role.extra')}
        placeholder={t('builtin.role.extraHint')}
        maxLength={4000}
        readOnly={bot.busy}
        value={bot.extra}
        onChange={({ target }) => bot.write({ extra: target.value })}
      />
      <section className={styles['about']}>
        <h4>{t('builtin.role.norms')}</h4>
        <p>{role.persona}</p>
        <Markdown text={role.norms} />
        <h4>{t('builtin.role.permissions')}</h4>
        <p className={styles['rights']}>
          {rights.map(({ text, tone }) => <Chip key={text} tone={tone}>{text}</Chip>)}
          {rights.length === 0 && t('builtin.role.noPermissions')}
        </p>
        <small>{t('builtin.role.permissionsNote')}</small>
        <h4>{t('workspace.model')}</h4>
        <p>{preset ? t('builtin.role.model', { model: model?.name ?? t('builtin.role.defaultLabel') }) : t('builtin.role.noModel')}</p>
      </section>
      {bot.error && !isNameTaken && <p role="alert" className={styles['problem']}>{t(bot.error)}</p>}
    </form>
  )
}
