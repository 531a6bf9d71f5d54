/*
 * Shows the services to choose from and reports the choice; it connects nothing itself. Providers
 * are split into well-known ones, shown at once, and others, which appear after a press on the
 * button for more. Below them come two ways to an endpoint of one's own and the entry to the proxy
 * settings, each with its own callback.
 */
import { type ReactNode, useState } from 'react'

import type { Provider } from '#contract/providers/provider.ts'

import { Button } from '../kit/Button.tsx'
import { Icon, type IconName } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import styles from './ServiceStep.module.css'
import { SetupStep } from './SetupStep.tsx'

export interface ServiceStepProps {
  providers: readonly Provider[]
  onProvider: (provider: Provider) => void
  /**
   * The kind decides which form follows: 'local' for a program on this computer, 'custom' for an
   * address elsewhere.
   */
  onEndpoint: (kind: 'local' | 'custom') => void
  onProxy: () => void
  onBack: () => void
}

/** What most people have an account with. The others follow when asked for. */
const wellKnown = ['openai', 'anthropic', 'google', 'deepseek', 'openrouter', 'moonshotai']

export function ServiceStep({ providers, onProvider, onEndpoint, onProxy, onBack }: ServiceStepProps) {
  const t = useT()
  // Goes from false to true only; the button that sets it is gone afterwards.
  const [all, setAll] = useState(false)
  // The order is that of wellKnown, not of the providers. An id without a provider yields [],
  // which flatMap drops, so no gap is left.
  const first = wellKnown.flatMap((id) => providers.find((provider) => provider.id === id) ?? [])
  // Keeps the order in which they came. The first of them takes the focus when it appears, because
  // the button that had it disappears. The comparison by identity holds since both lists come from
  // the same providers array in the same render.
  const others = providers.filter(({ id }) => !wellKnown.includes(id))
  return (
    <SetupStep title={t('setup.title')} subtitle={t('setup.subtitle')} onBack={onBack}>
      <ul className={styles['services']}>
        {[...first, ...(all ? others : [])].map((provider) => (
          <li key={provider.id}>
            <button type="button" autoFocus={provider === others[0]} className={styles['service']} onClick={() => onProvider(provider)}>
              <span aria-hidden className={styles['initial']}>{provider.name.slice(0, 1)}</span>
              {provider.name}
            </button>
          </li>
        ))}
      </ul>
      {!all && others.length > 0 && (
        <Button variant="ghost" className={styles['more']} onClick={() => setAll(true)}>{t('setup.more')}</Button>
      )}
      <div className={styles['own']}>
        <Own icon="laptop" title={t('setup.local')} hint={t('setup.localHint')} onClick={() => onEndpoint('local')} />
        <Own icon="server" title={t('setup.custom')} hint={t('setup.customHint')} onClick={() => onEndpoint('custom')} />
      </div>
      <Button variant="ghost" className={styles['more']} onClick={onProxy}>{t('network.enabled')}</Button>
    </SetupStep>
  )
}

/**
 * A row with icon, title and hint. The leading icon is hidden from assistive technology, so title
 * and hint name the button.
 */
function Own({ icon, title, hint, onClick }: { icon: IconName; title: ReactNode; hint: ReactNode; onClick: () => void }) {
  return (
    <button type="button" className={styles['row']} onClick={onClick}>
      <span aria-hidden className={styles['initial']}>
        <Icon name={icon} />
      </span>
      <span className={styles['text']}>
        <span>{title}</span>
        <small>{hint}</small>
      </span>
      <Icon name="chevronRight" size={16} className={styles['chevron']} />
    </button>
  )
}
