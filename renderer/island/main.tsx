/*
 * Mounts the island in the host element and renders it anew for each state from the bridge.
 * Without a state the page is emptied and the theme is light.
 */
import '../kit/base.css'

import { createRoot } from 'react-dom/client'

import type { IslandBridge } from '#contract/desktop/island.ts'

import { Island } from './Island.tsx'

declare const veskbotIsland: IslandBridge

const host = document.querySelector('#host')
if (host) {
  const root = createRoot(host)
  veskbotIsland.onState((state) => {
    document.documentElement.dataset['theme'] = state?.theme ?? 'light'
    root.render(state && <Island view={state} act={veskbotIsland.act} />)
  })
}
