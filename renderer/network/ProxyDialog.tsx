import { Overlay } from '../kit/dialog/Overlay.tsx'
import { useT } from '../kit/texts.ts'
import styles from './ProxyDialog.module.css'
import { ProxyRows } from './ProxyRows.tsx'

/** The proxy for whoever can't reach anything without it, before there are settings to open. */
export function ProxyDialog({ close }: { close: () => void }) {
  const t = useT()
  return (
    <Overlay title={t('network.title')} close={close}>
      <div className={styles['card']}>
        <ProxyRows />
      </div>
    </Overlay>
  )
}
