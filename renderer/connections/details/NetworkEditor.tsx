/*
 * Shows the allowed sites as chips and lets them be edited as text, one on each line. The editor
 * moves from viewing to editing to confirming, and save is called only from the last step. The
 * text is parsed anew on each render, and that result decides on the error, the buttons and what
 * is saved.
 */
import { useState } from 'react'

import { ConnectorAllowedSiteSchema } from '#contract/permissions/site.ts'

import { Button } from '../../kit/Button.tsx'
import { Chip } from '../../kit/Chip.tsx'
import { SettingsFold } from '../../kit/settings/SettingsFold.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { TextArea } from '../../kit/TextArea.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './details.module.css'

/**
 * Applies to the lines as typed, before duplicates are merged, so 65 lines are refused even if
 * some are the same.
 */
const MOST_SITES = 64

/** The sites of a list with one on each line; nothing when one of them is none. */
export function allowedSites(text: string): string[] | undefined {
  const lines = text.split('\n').map((line) => line.trim()).filter(Boolean)
  // A line that the schema rejects adds nothing, which makes the result shorter than the input. If
  // one line of three fails, 2 is not 3 and the whole text counts as invalid instead of being
  // saved in part. Empty text passes and gives an empty list.
  const sites = lines.flatMap((line) => ConnectorAllowedSiteSchema.safeParse(line).data ?? [])
  return lines.length <= MOST_SITES && sites.length === lines.length ? [...new Set(sites)] : undefined
}

export interface NetworkEditorProps {
  domains: readonly string[]
  disabled: boolean
  save: (domains: string[]) => void
}

/** The sites that a server in the sandbox may reach without asking. */
export function NetworkEditor({ domains, disabled, save }: NetworkEditorProps) {
  const t = useT()
  // Cancelling goes back one step: from confirming to editing with the text kept, from editing to
  // viewing.
  const [state, setState] = useState<'viewing' | 'editing' | 'confirming'>('viewing')
  const [text, setText] = useState('')
  const sites = allowedSites(text)
  // Invalid text counts as unchanged, which keeps the button disabled. The comparison heeds order,
  // so swapping two sites is a change, while repeating one that is already listed is not.
  const isChanged = sites !== undefined && sites.join() !== domains.join()
  const press = (): void => {
    // The first press only asks. The text area is locked while confirming, so the second press
    // saves the list that was on screen when the question appeared.
    if (state === 'editing') return setState('confirming')
    setState('viewing')
    if (sites) save(sites)
  }
  return (
    <SettingsFold icon="globe" tone="blue" title={t('connectors.network.advanced')} summary={t('connectors.network.note')}>
      {state === 'viewing' ? (
        <div className={styles['form']}>
          {domains.length > 0 && <div className={styles['sites']}>{domains.map((site) => <Chip key={site}>{site}</Chip>)}</div>}
          <Button
            variant="secondary"
            disabled={disabled}
            onClick={() => {
              // Starts from the current domains each time, so text left over from a cancelled edit
              // does not return.
              setText(domains.join('\n'))
              setState('editing')
            }}
          >
            {t('connections.drawer.sitesEdit')}
          </Button>
        </div>
      ) : (
        <div className={styles['form']}>
          <TextArea
            label={t('connectors.network.title')}
            rows={4}
            maxLength={16_384}
            spellCheck={false}
            disabled={disabled || state === 'confirming'}
            value={text}
            {...(!sites && { error: `${t('connectors.network.invalid')} ${t('connectors.paste.siteExample')}` })}
            onChange={({ target }) => setText(target.value)}
          />
          {state === 'confirming' && <SettingsLine role="alert" tone="warn">{t('connections.drawer.sitesConfirm')}</SettingsLine>}
          <div className={styles['steps']}>
            <Button variant="secondary" disabled={disabled} onClick={() => setState(state === 'confirming' ? 'editing' : 'viewing')}>{t('common.cancel')}</Button>
            <Button disabled={disabled || !isChanged} onClick={press}>{t(state === 'confirming' ? 'connections.drawer.save' : 'connectors.network.save')}</Button>
          </div>
        </div>
      )}
    </SettingsFold>
  )
}
