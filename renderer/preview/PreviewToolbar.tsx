/*
 * Draws the bar above a file, for opening, revealing, zooming and reading it again. The zoom
 * belongs to the caller: the buttons work out the next value and hand it over. Only opening has a
 * state here, which disables nothing else and puts its error below the bar.
 */
import type { PreviewSource } from '#contract/preview/methods.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { RevealFileButton } from '../common/RevealFileButton.tsx'
import { useAction } from '../common/useAction.ts'
import { Button, IconButton } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import styles from './FilePreviewPane.module.css'

const OPEN_MS = 30_000
/**
 * As factors, where 1 is shown as 100%.
 */
const [MIN_ZOOM, MAX_ZOOM, STEP] = [0.5, 2, 0.1]

/**
 * Keeps the steps on whole tenths: 0.7 + 0.1 is 0.7999999999999999 in floating point and becomes
 * 0.8. Otherwise such remainders would add up over many clicks.
 */
const rounded = (zoom: number): number => Math.round(zoom * 10) / 10

interface PreviewToolbarProps {
  source: PreviewSource
  zoom: number
  setZoom: (zoom: number) => void
  refresh: () => void
}

/**
 * Rounding comes before the limit, so a zoom between two steps can't leave the range: 1.96 becomes
 * 2.06, then 2.1, then 2.
 */
export function PreviewToolbar({ source, zoom, setZoom, refresh }: PreviewToolbarProps) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  // The peer is required inside the action, so that a missing one fails there like the call
  // itself. Whatever the failure, the person reads the same text.
  const open = () => run((signal) => requirePeer(peer).call('preview.open', source, { signal, timeoutMs: OPEN_MS }), () => 'attachments.openFailed')
  return (
    <>
      <div className={styles['toolbar']}>
        <Button variant="ghost" title={t('preview.openSystem')} disabled={!peer} loading={busy} onClick={() => void open()}>
          <Icon name="arrow" size={14} className={styles['outwards']} />
          {t('preview.open')}
        </Button>
        <RevealFileButton compact source={source} />
        <span className={styles['space']} />
        <IconButton variant="ghost" label={t('preview.zoomOut')} title={t('preview.zoomOut')} disabled={zoom <= MIN_ZOOM} onClick={() => setZoom(Math.max(MIN_ZOOM, rounded(zoom - STEP)))}>
          −
        </IconButton>
        <Button variant="ghost" aria-label={`${t('preview.fit')} ${Math.round(zoom * 100)}%`} title={t('preview.fit')} className={styles['zoom']} onClick={() => setZoom(1)}>
          {Math.round(zoom * 100)}%
        </Button>
        <IconButton variant="ghost" label={t('preview.zoomIn')} title={t('preview.zoomIn')} disabled={zoom >= MAX_ZOOM} onClick={() => setZoom(Math.min(MAX_ZOOM, rounded(zoom + STEP)))}>
          +
        </IconButton>
        <IconButton variant="ghost" label={t('preview.refresh')} title={t('preview.refresh')} onClick={refresh}>
          <Icon name="refresh" size={14} />
        </IconButton>
      </div>
      {error && <p role="alert" className={styles['warning']}>{t(error)}</p>}
    </>
  )
}
