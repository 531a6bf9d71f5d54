/*
 * Greets the person with three values and lets them pick language and theme before anything else.
 * Neither control keeps a choice of its own: each shows what useSettings returns, and a change
 * travels through update. Local state only remembers whether the latest change failed. Continuing
 * is the form's submit and doesn't wait for a change still under way.
 */
import { useState } from 'react'

import type { SettingsPatch } from '#contract/settings/settings.ts'

import { useRpc } from '../base/rpc.ts'
import { useSettings } from '../base/settings.ts'
import { Button } from '../kit/Button.tsx'
import { IconTile } from '../kit/IconTile.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import styles from './HelloStep.module.css'
import { SetupStep } from './SetupStep.tsx'

/**
 * Each value is also part of text keys: 'team' reads welcome.value.team.title and
 * welcome.value.team.body, so a new entry needs both texts.
 */
const values = [
  { value: 'team', icon: 'users', tone: 'violet' },
  { value: 'local', icon: 'home', tone: 'teal' },
  { value: 'approval', icon: 'shield', tone: 'orange' },
] as const
/**
 * Also the ends of text keys, as in language.zh. 'system' stands in for the language while the
 * settings aren't loaded.
 */
const languages = ['system', 'zh', 'en'] as const
const themes = ['system', 'light', 'dark'] as const

/** What this is, in a language and a light that suit the person. */
export function HelloStep({ onContinue }: { onContinue: () => void }) {
  // Without a peer both controls are disabled, since a change could not be stored, but the person
  // can still continue.
  const { peer } = useRpc()
  const { settings, theme, update, t } = useSettings()
  const [failed, setFailed] = useState(false)
  // The old failure is cleared first, so the alert goes away as soon as another change is tried.
  const change = (patch: SettingsPatch): void => {
    setFailed(false)
    // The catch turns a rejected update into the alert; without it the rejection would go
    // unhandled, as nobody awaits change.
    update(patch).catch(() => setFailed(true))
  }
  return (
    <SetupStep title={t('welcome.title')} subtitle={t('welcome.subtitle')} onSubmit={async () => onContinue()}>
      <ul className={styles['values']}>
        {values.map(({ value, icon, tone }) => (
          <li key={value}>
            <IconTile icon={icon} tone={tone} size="lg" />
            <span>
              <b>{t(`welcome.value.${value}.title`)}</b>
              <small>{t(`welcome.value.${value}.body`)}</small>
            </span>
          </li>
        ))}
      </ul>
      <div className={styles['appearance']}>
        <span aria-hidden>{t('language.label')}</span>
        <SegmentedControl
          label={t('language.label')}
          options={languages.map((value) => ({ value, label: t(`language.${value}`) }))}
          value={settings?.language ?? 'system'}
          disabled={!peer}
          onValueChange={(language) => change({ language })}
        />
        <span aria-hidden>{t('theme.label')}</span>
        <SegmentedControl
          label={t('theme.label')}
          options={themes.map((value) => ({ value, label: t(`theme.${value}`) }))}
          value={theme}
          disabled={!peer}
          onValueChange={(next) => change({ theme: next })}
        />
        {failed && <p role="alert" className={styles['problem']}>{t('setup.failed')}</p>}
      </div>
      <div>
        <Button type="submit" autoFocus>{t('setup.start')}</Button>
      </div>
    </SetupStep>
  )
}
