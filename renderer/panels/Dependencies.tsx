/*
 * Lists the dependencies that match a search, one page at a time. Matches are filtered anew at
 * each render and then cut to the number shown. Name and version together make a row's key, so
 * that pair must be unique in the list.
 */
import { useState } from 'react'

import type { ThirdPartyDependency } from '#contract/app/profile.ts'

import { Button } from '../kit/Button.tsx'
import { Chip } from '../kit/Chip.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import styles from './Dependencies.module.css'

/**
 * With 130 matches the list shows 60, then 120, then all; the limit is 180 by then, so the button
 * is gone.
 */
const PAGE = 60

/** Over a thousand components are shown some at a time. */
export function Dependencies({ dependencies }: { dependencies: readonly ThirdPartyDependency[] }) {
  const t = useT()
  const [query, setQuery] = useState('')
  const [shown, setShown] = useState(PAGE)
  const words = query.toLowerCase()
  // The query is one piece of text, not separate words: it may run across fields, as "2.1.0 mit"
  // does, and an empty one matches everything.
  const matches = dependencies.filter(({ name, version, license }) => `${name} ${version} ${license}`.toLowerCase().includes(words))
  return (
    <div className={styles['dependencies']}>
      <TextField
        type="search"
        label={t('appMenu.searchDependencies')}
        hideLabel
        placeholder={t('appMenu.searchDependencies')}
        spellCheck={false}
        value={query}
        onChange={({ target }) => {
          setQuery(target.value)
          // A new query starts at the first page again, however far the last list was opened.
          setShown(PAGE)
        }}
      />
      {dependencies.length === 0 && <p>{t('appMenu.dependenciesUnavailable')}</p>}
      {dependencies.length > 0 && matches.length === 0 && <p role="status">{t('combobox.noResults')}</p>}
      <ul>
        {matches.slice(0, shown).map(({ name, version, license }) => (
          <li key={`${name} ${version}`} className={styles['dependency']}>
            <span className={styles['name']}>
              <strong>{name}</strong> {version}
            </span>
            <Chip title={license} className={styles['license']}>{license}</Chip>
          </li>
        ))}
      </ul>
      {matches.length > shown && <Button variant="ghost" onClick={() => setShown(shown + PAGE)}>{t('workspace.more')}</Button>}
    </div>
  )
}
