import type { ButtonHTMLAttributes, Ref } from 'react'

import type { StartupTranslator } from '../base/startup/labels.ts'
import { Icon } from '../kit/Icon.tsx'
import styles from './AppMenuButton.module.css'

export interface AppMenuButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  t: StartupTranslator
  image?: string | null | undefined
  ref?: Ref<HTMLButtonElement>
}

/** The person's own place at the foot of the sidebar, in the live screen and in the picture that a start begins with. */
export function AppMenuButton({ t, image, ...rest }: AppMenuButtonProps) {
  return (
    <button {...rest} type="button" aria-label={t('appMenu.title')} title={t('appMenu.title')} className={styles['button']}>
      {image ? <img src={image} alt="" draggable={false} /> : <Icon name="user" size={18} />}
    </button>
  )
}
