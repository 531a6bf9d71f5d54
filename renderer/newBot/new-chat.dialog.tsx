import { useId } from 'react'

import type { TextKey } from '#contract/text/dictionary.ts'

import type { DialogProps } from '../base/navigation.ts'
import { thinkingLevelsOf } from '../common/thinkingLevel.ts'
import { useModelOptions } from '../common/useModelOptions.ts'
import { Avatar } from '../kit/Avatar.tsx'
import { Button } from '../kit/Button.tsx'
import { AppSelect } from '../kit/combobox/AppSelect.tsx'
import { Overlay } from '../kit/dialog/Overlay.tsx'
import { Disclosure } from '../kit/Disclosure.tsx'
import { Icon } from '../kit/Icon.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { TextArea } from '../kit/TextArea.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import styles from './NewBot.module.css'
import { useNewBot } from './useNewBot.ts'

/** Makes a Bot from a few words about what it is for. */
export function Dialog({ close }: DialogProps<'new-chat'>) {
  const t = useT()
  const formId = useId()
  const bot = useNewBot()
  const { appearance, catalog, selected, busy, error, isUncertain } = bot
  const options = useModelOptions(catalog.models, catalog.providers, true)
  const missing = missingOf(bot)
  const levels = thinkingLevelsOf(selected)
  return (
    <Overlay
      title={t('workspace.newBot')}
      titleIcon={<Avatar {...appearance} size={44} label="" />}
      busy={busy}
      close={close}
      footer={
        <>
          {missing && <span id={`${formId}-missing`} className={styles['missing']}>{t(missing)}</span>}
          <Button variant="secondary" disabled={busy} onClick={close}>{t('common.cancel')}</Button>
          <Button type="submit" form={formId} loading={busy} disabled={missing !== undefined} aria-describedby={missing && `${formId}-missing`}>
            {t('workspace.createStart')}
          </Button>
        </>
      }
    >
      <form
        id={formId}
        className={styles['form']}
        onSubmit={(event) => {
          event.preventDefault()
          void bot.create()
        }}
      >
        <TextArea
          data-dialog-initial-focus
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
            close()
            void bot.refresh()
          }}
        >
          {t('workspace.refresh')}
        </Button>
      )}
    </Overlay>
  )
}

/** Why the Bot can't be made yet. */
function missingOf({ isUncertain, description, selected, catalog }: ReturnType<typeof useNewBot>): TextKey | undefined {
  if (isUncertain) return 'workspace.checkList'
  if (!description.trim()) return 'workspace.jobRequired'
  return selected || catalog.loading ? undefined : 'models.selectModel'
}
