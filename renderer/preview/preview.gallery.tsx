/*
 * Shows the preview pane with example files and no real brain behind it. `exampleFiles` answers
 * the read calls over a connected pair of peers, `Example` puts its peer into the context, and
 * `Beside` opens the files through `useFilePreview`. The exports differ in the file that ends up
 * in front.
 */
import { useEffect, useState } from 'react'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import { previewKind } from '#contract/preview/kind.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { type BrainPeer, RpcContext } from '../base/rpc.ts'
import { connectedPeers } from '../common/testPeers.ts'
import styles from '../gallery/sidePane.module.css'
import { SidePane } from '../sidePane/SidePane.tsx'
import { useSidePane } from '../sidePane/useSidePane.ts'
import { PreviewButton } from './PreviewButton.tsx'
import { useFilePreview } from './useFilePreview.tsx'

const runId = '00000000-0000-4000-8000-000000000900'
/**
 * A name listed here is answered with text; another name that has a kind gets the drawing.
 */
const texts: Partial<Record<string, string>> = {
  'sessions.ts': `import { open } from './database.ts'\n\n/** Signs a person in. 会话在重启之后仍然有效。 */\nexport async function signIn(name: string): Promise<Session> {\n  const sessions = open<Session>('sessions')\n  return sessions.create({ name, until: Date.now() + 30 * 86_400_000 })\n}\n`,
  'plan.md': '# 计划 / Plan\n\nSessions **survive a restart**, because they are kept in a table.\n\n- [x] Find where they are\n- [ ] Move them\n\n| Table | Rows |\n| --- | ---: |\n| sessions | 1240 |\n\n![A drawing](https://example.com/a.png) and `code`.\n',
}
/**
 * In base64, because `ImageViewer` puts `data` into a base64 data address as it is.
 */
const drawing = btoa('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 30"><rect width="40" height="30" fill="#7c5cff"/><circle cx="20" cy="15" r="9" fill="#fff"/></svg>')

function exampleFiles(): BrainPeer {
  const [peer, brain] = connectedPeers(Methods, Events)
  brain.handle('preview.read', (request) => {
    const name = 'path' in request ? request.path : ''
    const kind = previewKind(name)
    // The thrown error reaches the reader as a rejected call, so that the pane can show a refusal.
    if (!kind) throw new RpcError(RpcErrorCodes.invalidParams, 'preview_unsupported')
    const text = texts[name]
    // Without a `length`, `readFile` asks for no further parts, and so `preview.readOn` needs no
    // handler here.
    return { kind, revision: '0'.repeat(64), ...(text === undefined ? { data: drawing } : { text }) }
  })
  brain.handle('preview.cancel', () => ({ ok: true }))
  return peer
}

export const PreviewCode = () => <Example last="sessions.ts" />
export const PreviewText = () => <Example last="plan.md" />
export const PreviewDrawing = () => <Example last="logo.svg" />
export const PreviewRefused = () => <Example last="An archive with a name that is far too long for its tab.zip" />

function Example({ last }: { last: string }) {
  // Kept as state, since another peer on a later render would make `useFilePreview` begin with an
  // empty list.
  const [peer] = useState(exampleFiles)
  return <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}><Beside last={last} /></RpcContext>
}

function Beside({ last }: { last: string }) {
  const pane = useSidePane(true)
  const { open, slot, count } = useFilePreview('example', pane)
  useEffect(() => {
    // The set keeps `last` from being opened twice in this loop. With `sessions.ts` the loop ends
    // on `plan.md`, and the extra `open` after it brings `sessions.ts` to the front.
    for (const name of new Set([...Object.keys(texts), last])) open({ name, source: { runId, path: name } })
    open({ name: last, source: { runId, path: last } })
  }, [open, last])
  return (
    <main data-wide={pane.wide || undefined} className={styles['page']}>
      <div><PreviewButton count={count} isOpen={pane.open} onToggle={() => pane.toggle('preview')} /></div>
      {pane.open && <SidePane pane={pane} slots={[slot]} />}
    </main>
  )
}
