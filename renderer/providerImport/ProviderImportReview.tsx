/*
 * Shows a provider offer and turns the person's choice into one decision sent through
 * `window.veskbot`. Confirming sends the chosen Bot ids, and unmounting without having confirmed
 * sends null. The `consumed` ref joins both paths: `confirm` sets it, and the timer of the leave
 * hook reads it to know whether a decline is still due.
 */
import { useCallback, useEffect, useRef, useState } from 'react'

import { loopbackProviderHost } from '#contract/providers/endpoint.ts'
import type { ProviderImportPreview } from '#contract/providers/import.ts'

import { useSettings } from '../base/settings.ts'
import { BotAvatar } from '../kit/Avatar.tsx'
import { Button } from '../kit/Button.tsx'
import { Card } from '../kit/Card.tsx'
import { AppDialog } from '../kit/dialog/AppDialog.tsx'
import { mark } from './mark.ts'
import styles from './providerImport.module.css'

export type Offer = Extract<ProviderImportPreview, { status: 'review' }>

/** Shows what would change, and lets the person choose for which Bots. Whoever leaves it without a decision declines. */
export function ProviderImportReview({ offer, close }: { offer: Offer; close: () => void }) {
  const { settings, update, t } = useSettings()
  const { id, name, baseUrl, model, hasKey, bots } = offer
  const [chosen, setChosen] = useState<ReadonlySet<string>>(() => new Set(offer.initiallySelected))
  // 'failed' is final: nothing leads back to 'choosing', so the Bots stay disabled and only
  // closing is left.
  const [state, setState] = useState<'choosing' | 'changing' | 'failed'>('choosing')
  // A ref and not state, because it has to block a second click before the next render and still
  // be readable after the dialog is gone.
  const consumed = useRef(false)
  // The callback keeps its identity over renders. A new one each time would make the hook clean up
  // and set up again on every render.
  useDeclineOnLeave(id, useCallback(() => consumed.current, []))

  // Adds or removes one id. With {a, b}, toggling b filters both copies out of [a, b, b] and
  // leaves {a}; toggling c keeps it, since `last` lacks it, and gives {a, b, c}.
  const toggle = (botId: string): void => setChosen((last) => new Set([...last, botId].filter((one) => one !== botId || !last.has(botId))))
  const confirm = async (): Promise<void> => {
    if (consumed.current || chosen.size === 0) return
    // Set before the call and not taken back when it fails, so leaving during or after an attempt
    // sends no decline on top of it.
    consumed.current = true
    setState('changing')
    try {
      await decide(id, [...chosen])
      close()
      // A Bot that can answer is all that the first questions are for.
      if (settings?.onboardingCompleted === false) update({ onboardingCompleted: true }).catch(() => {})
    } catch {
      setState('failed')
    }
  }
  const local = isLocalGateway(offer)
  const changing = state === 'changing'
  return (
    <AppDialog title={t('providerImport.title', { name })} kind="provider-import" mark={mark} busy={changing} close={close}>
      <div className={styles['review']}>
        <p>{t('providerImport.intro', { name })}</p>
        <Card className={styles['card']}>
          <h3>{t('providerImport.changes')}</h3>
          <dl className={styles['facts']}>
            <dt>{t('providerImport.provider')}</dt>
            <dd>{local ? t('providerImport.localGateway', { name }) : name}</dd>
            <dt>{t('providerImport.address')}</dt>
            <dd dir="ltr">{local ? t('providerImport.localAddress', { url: baseUrl, name }) : baseUrl}</dd>
            <dt>{t('providerImport.model')}</dt>
            <dd dir="ltr">{model}</dd>
            <dt>{t('providerImport.key')}</dt>
            <dd>{hasKey ? t('providerImport.keyIncluded') : local ? t('providerImport.gatewayNoKey', { name }) : t('providerImport.noKey')}</dd>
          </dl>
        </Card>
        <Card className={styles['card']}>
          <h3 id="provider-import-bots">{t('providerImport.applyTo')}</h3>
          <div role="group" aria-labelledby="provider-import-bots" className={styles['bots']}>
            {bots.map((bot) => (
              <button
                key={bot.id}
                type="button"
                aria-pressed={chosen.has(bot.id)}
                disabled={state !== 'choosing'}
                className={styles['bot']}
                onClick={() => toggle(bot.id)}
              >
                <BotAvatar bot={{ ...bot, avatarImage: null }} size={28} label="" />
                <span>{bot.name}</span>
              </button>
            ))}
          </div>
          <p className={styles['note']}>{t('providerImport.selectionNote')}</p>
        </Card>
        <p className={styles['note']}>{t('providerImport.auditNote')}</p>
        {state === 'failed' && <p role="alert" className={styles['failure']}>{t('providerImport.failed')}</p>}
        <div className={styles['actions']}>
          <Button variant="secondary" disabled={changing} onClick={close}>{t(state === 'failed' ? 'providerImport.ok' : 'common.cancel')}</Button>
          {state !== 'failed' && (
            <Button loading={changing} disabled={chosen.size === 0} onClick={() => void confirm()}>{t('providerImport.switch')}</Button>
          )}
        </div>
      </div>
    </AppDialog>
  )
}

/**
 * A list accepts the offer for those Bots, null declines it. Where `window.veskbot` is absent this
 * resolves to undefined without sending anything.
 */
const decide = async (id: string, botIds: string[] | null): Promise<unknown> => window.veskbot?.resolveProviderImport({ id, botIds })

/** React may take a dialog off the page and put it back at once, which declines nothing. */
function useDeclineOnLeave(id: string, isConsumed: () => boolean): void {
  // The ref outlives a cleanup followed by a new setup of the same component, which lets the setup
  // cancel the decline that the cleanup planned.
  const timer = useRef<number>(undefined)
  useEffect(() => {
    clearTimeout(timer.current)
    return () => {
      // With no delay given, the decline waits for a later task. A dialog that is put back at once
      // clears the timer before then, and one that stays away declines, unless the offer was
      // consumed.
      timer.current = window.setTimeout(() => {
        if (!isConsumed()) decide(id, null).catch(() => {})
      })
    }
  }, [id, isConsumed])
}

/** A gateway on this computer that keeps the keys of its services to itself. */
function isLocalGateway({ name, api, baseUrl }: Offer): boolean {
  // `new URL` throws on an address it cannot parse, and this runs while rendering, so an offer has
  // to carry an absolute URL. The result changes only the wording of the facts, not what is sent.
  const { protocol, hostname, pathname } = new URL(baseUrl)
  const isLocal = protocol === 'http:' && hostname !== 'localhost' && loopbackProviderHost(hostname)
  // The name matches in any case, the path only as '/v1' or '/v1/'; '/v1/models' would be shown as
  // an ordinary provider.
  return name.toLowerCase() === 'tamsel' && api === 'openai-completions' && isLocal && /^\/v1\/?$/.test(pathname)
}
