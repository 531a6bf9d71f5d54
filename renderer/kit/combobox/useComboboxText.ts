import { useMemo } from 'react'

import { useT } from '../texts.ts'
import type { ComboboxTexts } from './ComboboxCard.tsx'

/** What every combobox says; a screen may put its own words in place of single ones. */
export function useComboboxText(): Required<ComboboxTexts> {
  const t = useT()
  return useMemo(
    () => ({
      searchPlaceholder: t('combobox.searchPlaceholder'),
      noResultsText: t('combobox.noResults'),
      moreResultsText: (count) => t('combobox.moreResults', { count }),
    }),
    [t],
  )
}
