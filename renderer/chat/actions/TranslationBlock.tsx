/*
 * Shows the stored translation of one message and follows the store, so that asking, arriving,
 * failing and hiding all reach it the same way. An entry with neither text nor failure counts as
 * still being translated. Retry calls the store's translate again, which lets a failed entry
 * through although its language is the same; closing removes the entry and with it this block.
 */
import type { Message } from '#contract/chat/message.ts'

import { useRpc } from '../../base/rpc.ts'
import { useStore } from '../../base/stores/store.ts'
import { Button } from '../../kit/Button.tsx'
import { CloseButton } from '../../kit/CloseButton.tsx'
import { useTexts } from '../../kit/texts.ts'
import { Markdown } from '../../markdown/Markdown.tsx'
import styles from './TranslationBlock.module.css'
import type { Translations } from './translations.ts'

/** A message in the language of the interface, below the message itself. */
export function TranslationBlock({ message, translations }: { message: Message; translations: Translations }) {
  const { language, t } = useTexts()
  const { peer } = useRpc()
  const translation = useStore(translations, (all) => all[message.id])
  // A missing entry yields undefined, which differs from the language too, so one check covers
  // messages never translated, hidden ones and those translated before the interface changed its
  // language.
  if (translation?.language !== language) return null
  const { text, hasFailed } = translation
  return (
    <section aria-label={t('messages.translation')} className={styles['translation']}>
      <header>
        <span role={hasFailed ? 'alert' : 'status'}>
          {t(hasFailed ? 'messages.translateFailed' : text === undefined ? 'messages.translating' : 'messages.translation')}
        </span>
        {hasFailed && <Button variant="ghost" disabled={!peer} onClick={() => void (peer && translations.translate(peer, message, language))}>{t('common.retry')}</Button>}
        <CloseButton label={t('messages.hideTranslation')} onClick={() => translations.hide(message.id)} />
      </header>
      {text !== undefined && <Markdown text={text} />}
    </section>
  )
}
