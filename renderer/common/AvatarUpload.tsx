/*
 * Offers a button that opens the hidden file field and, where there is a picture, one that removes
 * it. Both end in the same action, which normalizes a chosen file, hands the result to the owner's
 * save and shows a failure below.
 */
import { useRef } from 'react'

import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import styles from './AvatarUpload.module.css'
import { avatarFileTypes, normalizeAvatar } from './normalizeAvatar.ts'
import { useAction } from './useAction.ts'

export interface AvatarUploadProps {
  image?: string | null | undefined
  disabled?: boolean
  /** Keeps the picture; null removes it. */
  save: (image: string | null) => Promise<unknown>
}

/** Lets the person choose a picture of their own, for themselves or for a Bot. */
export function AvatarUpload({ image, disabled = false, save }: AvatarUploadProps) {
  const t = useT()
  const { busy, error, run } = useAction()
  const field = useRef<HTMLInputElement>(null)
  // Called without a file it saves null, which removes the picture.
  const apply = (file?: File): void =>
    void run(async (signal) => {
      const picture = file ? await normalizeAvatar(file, signal) : null
      // The signal may have been aborted while the picture was being prepared; then it must not be
      // saved any more.
      signal.throwIfAborted()
      await save(picture)
    }, () => 'appMenu.avatarError')
  return (
    <div className={styles['upload']}>
      <input
        ref={field}
        hidden
        type="file"
        accept={avatarFileTypes}
        onChange={({ target }) => {
          const [file] = target.files ?? []
          // The same file can be chosen again.
          target.value = ''
          // Closing the file dialog without a choice gives no file. It must not reach apply, where
          // that would mean removal.
          if (file) apply(file)
        }}
      />
      <div className={styles['actions']}>
        <Button variant="secondary" loading={busy} disabled={disabled} onClick={() => field.current?.click()}>
          <Icon name="image" size={16} />
          {t('appMenu.uploadAvatar')}
        </Button>
        {image && <Button variant="ghost" disabled={disabled || busy} onClick={() => apply()}>{t('appMenu.restoreAvatar')}</Button>}
      </div>
      <p className={styles['hint']}>{t('appMenu.avatarHint')}</p>
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
    </div>
  )
}
