/*
 * Picks one gallery page by the `page` query parameter and draws it inside the gallery's own
 * settings. When nothing matches, it draws a sorted list of links instead, with language and theme
 * switches above it that write through the same settings context. The page is picked once, when
 * the module loads, so moving to another one goes through a link that loads the document again.
 */
import { useSettings } from '../base/settings.ts'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import styles from './Gallery.module.css'
import { GallerySettings } from './GallerySettings.tsx'
import { pages } from './pages.ts'

/**
 * A missing parameter and an unknown name both end at Index, which can be named before its
 * definition because function declarations are hoisted.
 */
const Page = pages.get(new URLSearchParams(location.search).get('page') ?? '') ?? Index

/** A page for whoever builds the interface: everything it is made of, in every state. */
export function Gallery() {
  return (
    <GallerySettings>
      <Page />
    </GallerySettings>
  )
}

const languages = [{ value: 'zh', label: '中文' }, { value: 'en', label: 'English' }] as const
const themes = [{ value: 'light', label: 'Light' }, { value: 'dark', label: 'Dark' }, { value: 'system', label: 'System' }] as const

function Index() {
  const { language, theme, update } = useSettings()
  return (
    <main className={styles['index']}>
      <h1>Gallery</h1>
      <div className={styles['choices']}>
        <SegmentedControl label="Language" options={languages} value={language} onValueChange={(next) => void update({ language: next })} />
        <SegmentedControl label="Theme" options={themes} value={theme} onValueChange={(next) => void update({ theme: next })} />
      </div>
      <ul>
        {[...pages.keys()].sort().map((page) => (
          <li key={page}>
            <a href={`?page=${page}`}>{page}</a>
          </li>
        ))}
      </ul>
    </main>
  )
}
