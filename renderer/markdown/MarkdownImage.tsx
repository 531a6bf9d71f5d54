import { useT } from '../kit/texts.ts'
import styles from './Markdown.module.css'
import { imageUrl } from './references.ts'

/** An image on the web is never fetched by itself: whoever runs that server would learn who reads what, and when. */
export function MarkdownImage({ src, alt }: { src: string; alt: string }) {
  const t = useT()
  const url = imageUrl(src)
  if (!url) return alt
  return (
    <a href={url.href} target="_blank" rel="noopener noreferrer" className={styles['image']}>
      <span aria-hidden>▧</span> {alt || t('externalImage.title')} <small>{t('externalImage.from', { domain: url.host })}</small>
    </a>
  )
}
