import { type MouseEvent, Suspense, useId } from 'react'

import { type SettingsOverlay, useNavigation } from '../base/navigation.ts'
import { Button } from '../kit/Button.tsx'
import { CloseButton } from '../kit/CloseButton.tsx'
import { takeCancel } from '../kit/dialog/takeCancel.ts'
import { useSettingsDialog } from '../kit/dialog/useSettingsDialog.ts'
import { IconTile } from '../kit/IconTile.tsx'
import { accentTone } from '../kit/pageTone.ts'
import { useT } from '../kit/texts.ts'
import { sectionPage, sections } from './sections.ts'
import styles from './SettingsScreen.module.css'

/** All settings: a list of pages, and one of them. */
export function SettingsScreen({ section, target, onClose }: SettingsOverlay & { onClose: () => void }) {
  const t = useT()
  const { openSettings } = useNavigation()
  const titleId = useId()
  const { dialog, closing, close, trapFocus } = useSettingsDialog(onClose)
  const { Page, ...shown } = sectionPage(section)
  const closeOutside = ({ target, currentTarget, clientX: x, clientY: y }: MouseEvent): void => {
    const { left, right, top, bottom } = currentTarget.getBoundingClientRect()
    if (target === currentTarget && (x < left || x > right || y < top || y > bottom)) close()
  }
  return (
    <dialog
      ref={dialog}
      tabIndex={-1}
      aria-labelledby={titleId}
      data-closing={closing || undefined}
      className={styles['dialog']}
      onKeyDown={trapFocus}
      onClick={closeOutside}
      onCancel={(event) => {
        if (takeCancel(event)) close()
      }}
    >
      <nav aria-label={t('settings.title')} className={styles['sections']}>
        <h2>{t('settings.title')}</h2>
        {sections.map(({ id, icon, tone }) => (
          <Button key={id} variant="ghost" aria-current={id === shown.id ? 'page' : undefined} onClick={() => openSettings(id)}>
            <IconTile icon={icon} tone={tone} />
            {t(`settings.${id}`)}
          </Button>
        ))}
      </nav>
      <div className={styles['page']} style={accentTone(shown.tone)}>
        <header className={styles['header']}>
          <h2 id={titleId} tabIndex={-1} data-dialog-initial-focus>{t(`settings.${shown.id}`)}</h2>
          <CloseButton label={t('common.close')} onClick={close} />
        </header>
        <div data-settings-scroll className={styles['scroller']}>
          <Suspense>
            <Page key={shown.id} target={target} />
          </Suspense>
        </div>
      </div>
    </dialog>
  )
}
