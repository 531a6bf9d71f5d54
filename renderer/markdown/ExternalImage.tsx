/*
 * Puts a placeholder with a load button where a web image belongs, and swaps it for the picture
 * once that has arrived. An effect first asks over RPC whether loading is allowed, which enables
 * the button. Pressing it requests the image, whose data comes back as base64 and is drawn from a
 * data URL. A change of permissions drops both the picture and the answer and asks again.
 */
import { useContext, useEffect, useState } from 'react'

import type { ExternalImageFailure } from '#contract/chat/externalImages.ts'

import { useRpc, useRpcEvent } from '../base/rpc.ts'
import { waitRpc } from '../base/waitRpc.ts'
import { useAction } from '../common/useAction.ts'
import { Button } from '../kit/Button.tsx'
import { useT } from '../kit/texts.ts'
import styles from './ExternalImage.module.css'
import { ImageSourceContext } from './ImageSource.ts'
import { LoadedImage } from './LoadedImage.tsx'
import { imageUrl } from './references.ts'

const STATUS_LIMIT_MS = 10_000
const LOAD_LIMIT_MS = 30_000

/**
 * An image on the web, which the page never fetches itself: whoever runs that server would learn who reads what, and
 * when. The brain says whether it may be loaded, and does so when the person asks.
 */
export function ExternalImage({ src, alt }: { src: string; alt: string }) {
  const t = useT()
  const { peer } = useRpc()
  const source = useContext(ImageSourceContext)
  const { busy, run } = useAction()
  // Undefined until the status is known: the button is disabled then, but not yet labelled as
  // denied.
  const [allowed, setAllowed] = useState<boolean>()
  const [picture, setPicture] = useState<string>()
  const [failure, setFailure] = useState<ExternalImageFailure>()
  // Its value means nothing; counting it up runs the status effect again.
  const [revision, setRevision] = useState(0)
  const url = imageUrl(src)
  const canAsk = url !== undefined

  useEffect(() => {
    if (!peer || !source || !canAsk) return
    const lifetime = new AbortController()
    // Two things end the question, this effect's cleanup and the limit of 10 seconds. Only
    // lifetime tells them apart below: a timeout counts as not allowed, while after a cleanup the
    // state is left to the effect that follows.
    const limit = AbortSignal.any([lifetime.signal, AbortSignal.timeout(STATUS_LIMIT_MS)])
    waitRpc(() => peer.call('chat.externalImageStatus', { ...source, url: src }), limit).then(
      (status) => setAllowed(status.allowed),
      () => !lifetime.signal.aborted && setAllowed(false),
    )
    return () => lifetime.abort()
  }, [peer, source, src, canAsk, revision])
  useRpcEvent('permissions.changed', ({ botId }) => {
    // An event without a botId concerns every Bot, so it passes.
    if (botId && botId !== source?.botId) return
    setPicture(undefined)
    setAllowed(undefined)
    setRevision((now) => now + 1)
  })

  const load = (): Promise<void> =>
    run(async (signal) => {
      if (!peer || !source) return
      // New for each attempt, so that the cancellation at the end reaches this request and no
      // other.
      const requestId = crypto.randomUUID()
      setFailure(undefined)
      try {
        const request = { ...source, url: src, requestId, confirmed: true } as const
        const answer = await waitRpc(() => peer.call('chat.loadExternalImage', request), AbortSignal.any([signal, AbortSignal.timeout(LOAD_LIMIT_MS)]))
        if (answer.status === 'loaded') return setPicture(`data:${answer.image.mimeType};base64,${answer.image.data}`)
        setFailure(answer.status)
        if (answer.status === 'denied') setAllowed(false)
      } catch {
        // If the action itself was aborted, nothing is reported. The 30 second limit is a separate
        // signal, so running into it does show as a network failure.
        if (!signal.aborted) setFailure('network')
      } finally {
        // An answer that nobody waited for would still be fetched to its end.
        peer.call('chat.cancelExternalImage', { requestId }).catch(() => {})
      }
    })

  // With null only the alt text remains. An undefined source goes on to the placeholder, whose
  // button stays disabled until there is a message to load for.
  if (!url || source === null) return alt
  const name = alt || t('externalImage.title')
  // Data may arrive and still not be drawable. Dropping the picture brings back the placeholder,
  // which shows the reason and offers loading again.
  const broken = (): void => {
    setPicture(undefined)
    setFailure('not_image')
  }
  if (picture) return <LoadedImage picture={picture} name={name} alt={alt} onLeave={() => setPicture(undefined)} onBroken={broken} />
  return (
    <span className={styles['placeholder']}>
      <span aria-hidden>▧</span>
      <span className={styles['name']}>{name}</span>
      <small>{t('externalImage.from', { domain: url.host })}</small>
      <Button variant="ghost" disabled={!peer || !source || !allowed} loading={busy} className={styles['load']} onClick={() => void load()}>
        {t(busy ? 'common.loading' : allowed === false ? 'externalImage.denied' : 'externalImage.load')}
      </Button>
      {failure && failure !== 'denied' && <small role="status">{t(`externalImage.${failure}`)}</small>}
    </span>
  )
}
