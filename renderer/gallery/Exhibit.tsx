import type { ReactNode } from 'react'

import styles from './Exhibit.module.css'

/** A page of the gallery that shows single controls, each group of them under its name. */
export function Exhibition({ children }: { children: ReactNode }) {
  return <main className={styles['exhibition']}>{children}</main>
}

export function Exhibit({ name, wide = false, children }: { name: string; wide?: boolean; children: ReactNode }) {
  return (
    <section className={styles['exhibit']} data-wide={wide || undefined}>
      <h2>{name}</h2>
      <div className={styles['items']}>{children}</div>
    </section>
  )
}
