import { useEffect, useState, useSyncExternalStore } from 'react'

import { type BackgroundService, BackgroundServiceStore } from './backgroundService.ts'

/** The service behind the window, while somebody looks at what it does. Nothing where the page has no window of its own. */
export function useBackgroundService(): BackgroundService & Pick<BackgroundServiceStore, 'save'> {
  const [store] = useState(() => new BackgroundServiceStore(window.veskbot?.background))
  useEffect(() => store.follow(), [store])
  return { ...useSyncExternalStore(store.subscribe, store.getSnapshot), save: (patch) => store.save(patch) }
}
