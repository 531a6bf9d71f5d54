/*
 * Draws the form for a Bot described in the person's own words. The texts, the chosen model and
 * the request live in `bot`, the state of `useNewBot`: text fields hand their changes to
 * `bot.write`, the model and the thinking level go to `bot.choose`, and submitting runs
 * `bot.create`. While `busy`, the text fields are read-only and the choices are disabled. Below
 * the form come a retry for a catalog that failed to load, the error of the creation, and a button
 * that closes and refreshes when `isUncertain` is set.
 */
import { useModelOptions } from '../common/useModelOptions.ts'
import { thinkingLevelsOf } from '../common/thinkingLevel.ts'
import { Avatar } from '../kit/Avatar.tsx'
import { Button } from '../kit/Button.tsx'
import { AppSelect } from '../kit/combobox/AppSelect.tsx'
import { Disclosure } from '../kit/Disclosure.tsx'
import { Icon } from '../kit/Icon.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { TextArea } from '../kit/TextArea.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import styles from './NewBot.module.css'
import type { useNewBot } from './useNewBot.ts'

interface CustomBotFormProps {
  /**
   * Becomes the id of the form element, through which the submit button in the dialog's footer
   * reaches it from outside the form.
   */
  id: string
  /**
   * Held by the dialog and handed down, so that going back, which unmounts this form, doesn't take
   * the state with it.
   */
  bot: ReturnType<typeof useNewBot>
  close: () => void
}

/** A Bot out of a few words about what it is for. */
export function CustomBotForm({ id, bot, close }: CustomBotFormProps) {
  const t = useT()
  // A taken name is shown at the name field and any other error below the form. With `isUncertain`
  // that line has the role of a status and not of an alert.
  const { appearance, catalog, selected, busy, error, isUncertain } = bot
  const options = useModelOptions(catalog.models, catalog.providers, true)
  // The levels follow from the selected model. With one or none there is nothing to choose, so the
  // control shows only from two levels on.
  const levels = thinkingLevelsOf(selected)
  return (
    <>
      <form
        id={id}
        className={styles['form']}
        onSubmit={(event) => {
          event.preventDefault()
          // `required` stops an empty description but not one of spaces alone, which the browser
          // counts as filled; for that case the dialog disables its submit button.
          void bot.create()
        }}
      >
        <TextArea
          autoFocus
          required
          rows={3}
          label={t('workspace.description')}
          placeholder={t('workspace.jobExample')}
          maxLength={4000}
          readOnly={busy}
          value={bot.description}
          onChange={({ target }) => bot.write({ description: target.value })}
        />
        <div className={styles['line']}>
          <Avatar {...appearance} size={56} label="" />
          <TextField
            label={t('builtin.custom.name')}
            placeholder={t('builtin.custom.nameHint')}
            maxLength={200}
            readOnly={busy}
            {...(error === 'builtin.custom.nameTaken' && { error: t(error) })}
            value={bot.name}
            onChange={({ target }) => bot.write({ name: target.value })}
          />
          <Button variant="secondary" disabled={busy} onClick={bot.reroll}>
            <Icon name="refresh" size={14} />
            {t('workspace.rerollAvatar')}
          </Button>
        </div>
        <AppSelect
          label={t('workspace.model')}
          value={selected ? bot.model : ''}
          options={options}
          disabled={busy || catalog.models.length === 0}
          change={(model) => bot.choose({ model })}
        />
        {levels.length > 1 && (
          <SegmentedControl
            label={t('models.thinking')}
            options={levels.map((value) => ({ value, label: t(`models.thinking.${value}`) }))}
            value={bot.thinking}
            disabled={busy}
            onValueChange={(thinking) => bot.choose({ thinking })}
          />
        )}
        <Disclosure title={t('workspace.personaNorms')} className={styles['more']}>
          <TextArea
            rows={4}
            label={t('workspace.persona')}
            placeholder={t('builtin.custom.personaHint')}
            maxLength={100_000}
            readOnly={busy}
            value={bot.persona}
            onChange={({ target }) => bot.write({ persona: target.value })}
          />
          <TextArea
            rows={4}
            label={t('builtin.profile.norms')}
            placeholder={t('builtin.custom.normsHint')}
            maxLength={20_000}
            readOnly={busy}
            value={bot.norms}
            onChange={({ target }) => bot.write({ norms: target.value })}
          />
        </Disclosure>
      </form>
      {catalog.error && (
        <p role="alert" className={styles['problem']}>
          {t('workspace.failed')} <Button variant="ghost" onClick={catalog.reload}>{t('common.retry')}</Button>
        </p>
      )}
      {error && error !== 'builtin.custom.nameTaken' && <p role={isUncertain ? 'status' : 'alert'} className={styles['problem']}>{t(error)}</p>}
      {isUncertain && (
        <Button
          variant="secondary"
          onClick={() => {
            // The dialog closes at once, without waiting for the refresh to end.
            close()
            void bot.refresh()
          }}
        >
          {t('workspace.refresh')}
        </Button>
      )}
    </>
  )
}
