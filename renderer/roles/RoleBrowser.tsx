/*
 * Lets the person search the catalog of roles and narrow it by category, then hands the picked
 * role to the caller. The query and the category are the only state kept here; the visible list is
 * worked out anew from them on each render. Typing puts the category back to all, whereas choosing
 * a category keeps the query.
 */
import { useState } from 'react'

import { BuiltinRoleCategorySchema, type BuiltinRoleView } from '#contract/builtin/role.ts'

import { Button } from '../kit/Button.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import { filterRoles } from './filterRoles.ts'
import { RoleAvatar } from './RoleAvatar.tsx'
import styles from './RoleBrowser.module.css'
import { useBuiltinCatalog } from './useBuiltinCatalog.ts'

/**
 * Taken from the schema, so a new category gets its button by itself, but it also needs a
 * builtin.category text. 'all' exists only here and is no category of a role.
 */
const categories = ['all', ...BuiltinRoleCategorySchema.options] as const

/** All roles on their shelves, to pick one. */
export function RoleBrowser({ onPick }: { onPick: (role: BuiltinRoleView) => void }) {
  const t = useT()
  // After a failed reading the last catalog can still be there, so roles may be listed below the
  // error. The line about finding none waits until there is neither loading nor error.
  const { catalog, error, loading, reload } = useBuiltinCatalog()
  const [query, setQuery] = useState('')
  const [category, setCategory] = useState<(typeof categories)[number]>('all')
  // A role has to pass both tests. An empty query lets every role through, since splitting it
  // yields one empty word, which any text contains.
  const shown = filterRoles(catalog?.roles ?? [], query.trim()).filter((role) => category === 'all' || role.category === category)
  return (
    <div className={styles['browser']}>
      <TextField
        data-dialog-initial-focus
        hideLabel
        type="search"
        label={t('builtin.role.search')}
        placeholder={t('builtin.role.search')}
        maxLength={100}
        value={query}
        onChange={({ target }) => {
          setQuery(target.value)
          // Whoever searches looks on every shelf.
          setCategory('all')
        }}
      />
      <div role="group" aria-label={t('builtin.category.label')} className={styles['categories']}>
        {categories.map((each) => (
          <Button key={each} variant="ghost" aria-pressed={each === category} className={styles['category']} onClick={() => setCategory(each)}>
            {t(`builtin.category.${each}`)}
          </Button>
        ))}
      </div>
      {error && (
        <p role="alert" className={styles['problem']}>
          {t('builtin.role.loadFailed')} <Button variant="ghost" onClick={reload}>{t('common.retry')}</Button>
        </p>
      )}
      {!loading && !error && shown.length === 0 && <p role="status" className={styles['none']}>{t('builtin.role.none', { name: query.trim() })}</p>}
      <ul className={styles['roles']}>
        {shown.map((role) => (
          <li key={role.id}>
            <button type="button" className={styles['role']} onClick={() => onPick(role)}>
              <RoleAvatar role={role} size={40} />
              <span className={styles['text']}>
                <b>{role.name}</b>
                <small>{role.summary}</small>
              </span>
            </button>
          </li>
        ))}
      </ul>
    </div>
  )
}
