import { useMemo, useState } from 'react'

import type { ListView } from './rows.ts'

const initial: ListView = { query: '', tree: true, folders: new Map(), whole: new Set() }

export interface ListViewHandle extends ListView {
  find: (query: string) => void
  toggleTree: () => void
  toggleFolder: (folder: string, open: boolean) => void
  showWhole: (group: string) => void
}

/** How the person set up the list: it stays so while the files change, and from one scope to the next. */
export function useListView(): ListViewHandle {
  const [view, setView] = useState(initial)
  const operations = useMemo(
    () => ({
      find: (query: string) => setView((last) => ({ ...last, query })),
      toggleTree: () => setView((last) => ({ ...last, tree: !last.tree })),
      toggleFolder: (folder: string, open: boolean) => setView((last) => ({ ...last, folders: new Map(last.folders).set(folder, open) })),
      showWhole: (group: string) => setView((last) => ({ ...last, whole: new Set(last.whole).add(group) })),
    }),
    [],
  )
  return useMemo(() => ({ ...view, ...operations }), [view, operations])
}
