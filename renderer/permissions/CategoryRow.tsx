import { PermissionRow } from '../common/PermissionRow.tsx'
import { useT } from '../kit/texts.ts'
import { categoryLooks, levelsOf, type ShownCategory } from './categories.ts'
import type { PermissionState } from './usePermissions.ts'

/** The level of one kind of action, for everybody or for one Bot, which may go back to what holds for everybody. */
export function CategoryRow({ category, state, note }: { category: ShownCategory; state: PermissionState; note?: string | undefined }) {
  const t = useT()
  const { data, connected, save } = state
  if (!data) return null
  return (
    <PermissionRow
      label={t(`permissions.category.${category}`)}
      note={note ?? t(`permissions.note.${category}`)}
      icon={categoryLooks[category]}
      options={levelsOf(category).map((value) => ({ value, label: t(`permissions.level.${value}`) }))}
      value={(data.effective ?? data).levels[category]}
      overridden={data.overrides?.[category] !== undefined}
      disabled={!connected}
      change={(level) => void save({ levels: { [category]: level } })}
      restore={() => void save({ levels: { [category]: null } })}
    />
  )
}
