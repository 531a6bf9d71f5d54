/*
 * Puts the sidebar together from the workspace's state: tools at the top, the conversations or
 * search results, and what goes below. Rows open through useOpen, which navigates first and
 * informs the brain afterwards, while search results pass through openFound, which picks between a
 * whole conversation and an exact spot. The keyboard reaches the search from the document's
 * shortcut, and from there the first visible row by arrow or Enter. The workspace owns the lists,
 * and the search text and the section being edited are held here.
 */
import { type KeyboardEvent, type ReactNode, useEffect, useMemo, useRef, useState } from 'react'

import type { SidebarGroup, SidebarKey } from '#contract/sidebar/sidebar.ts'

import { hostPlatform } from '../base/hostPlatform.ts'
import { type ChatView, useNavigation } from '../base/navigation.ts'
import { useRpc } from '../base/rpc.ts'
import { useWorkspace, useWorkspaceSource } from '../base/workspace.ts'
import { conversationWork } from '../base/workState.ts'
import { Button } from '../kit/Button.tsx'
import { useT } from '../kit/texts.ts'
import { Archive } from './Archive.tsx'
import { CommandPause } from './CommandPause.tsx'
import { Conversation } from './Conversation.tsx'
import { SectionDialog } from './dialogs/SectionDialog.tsx'
import { NewMenu } from './NewMenu.tsx'
import { type PlaceName, Places } from './Places.tsx'
import { SearchResults } from './search/SearchResults.tsx'
import { useSearch } from './search/useSearch.ts'
import { SearchField } from './SearchField.tsx'
import styles from './Sidebar.module.css'
import { SidebarView } from './SidebarView.tsx'
import { useOnceReady } from './useOnceReady.ts'

export interface SidebarProps {
  /** The key of the conversation on the screen. */
  current?: string | undefined
  /** Those other screens that there are. */
  places: readonly PlaceName[]
  foot: ReactNode
}

export function Sidebar({ current, places, foot }: SidebarProps) {
  const t = useT()
  const { peer } = useRpc()
  const { view, navigate, openWorkspace, openAudit, openPage } = useNavigation()
  const { refresh, more } = useWorkspaceSource()
  const { loading, error, hasMore, bots, groups, entries, sections, inboxCount } = useWorkspace((workspace) => ({
    loading: workspace.loading,
    error: workspace.error,
    hasMore: workspace.hasMore,
    bots: workspace.bots,
    groups: workspace.groups,
    entries: workspace.entries,
    sections: workspace.sections,
    inboxCount: workspace.inboxCount,
  }))
  // Kept until the list itself changes, since a new map would make each memoised Conversation draw
  // again.
  const botsById = useMemo(() => new Map(bots.map((bot) => [bot.id, bot])), [bots])
  const groupsById = useMemo(() => new Map(groups.map((group) => [group.id, group])), [groups])
  const rows = useMemo(
    () =>
      entries.map((entry) => (
        { key: entry.conversationKey, pinned: entry.pinnedAt !== null, sectionId: entry.groupId ?? undefined, entry })),
    [entries],
  )
  const [section, setSection] = useState<SidebarGroup>()
  const [text, setText] = useState('')
  const search = useSearch(text)
  // The field keeps the text as typed, while searching uses the trimmed one. Spaces alone
  // therefore show the normal list.
  const query = text.trim()
  const field = useSearchShortcut()

  const open = useOpen(current)
  const openFound = (found: ChatView): void => {
    const { botId, topicId, groupId } = found
    // Of messages, the next one may be the one that was meant.
    if (!found.focus) setText('')
    // Without a topic the whole conversation is meant, so it takes the same way as a click on its
    // row.
    if (topicId === undefined && botId !== undefined) return open(`dm:${botId}`)
    // A group counts as whole when there is no topic, thread or focus. With one of them, open
    // would lose the exact spot, so the view goes to navigate as it is.
    if (groupId !== undefined && topicId === undefined && found.threadId === undefined && !found.focus) return open(`group:${groupId}`)
    navigate(found)
    // The screen has already changed by now. A failed call is ignored and doesn't take the person
    // back.
    if (botId !== undefined && topicId !== undefined) peer?.call('topics.switch', { botId, topicId }).catch(() => {})
  }
  const firstRow = (): HTMLElement | undefined => {
    // Read from the page rather than from the entries, so the order is the one on the screen,
    // whatever sections or results are shown.
    const rows = field.current?.closest('nav')?.querySelectorAll<HTMLElement>('[data-list] button:enabled') ?? []
    // offsetParent is null for an element that isn't displayed, so hidden buttons are passed over.
    return [...rows].find(({ offsetParent }) => offsetParent)
  }
  // Enter may come before the answer does. The click is held until results for this query are
  // there, and does nothing if they hold no row.
  const openFirst = useOnceReady(search.found !== undefined, query, () => firstRow()?.click())
  const pressKey = (event: KeyboardEvent<HTMLInputElement>): void => {
    // While an input method is composing, Enter, Escape and the arrows belong to it and not to the
    // search.
    if (event.nativeEvent.isComposing) return
    // Escape in an empty field falls through to the return below, so handlers further out still
    // receive it.
    if (event.key === 'Escape' && text) setText('')
    else if (event.key === 'ArrowDown') firstRow()?.focus()
    else if (event.key === 'Enter' && query) openFirst()
    else return
    event.preventDefault()
    event.stopPropagation()
  }
  // Inbox and audit have openers of their own, and the remaining place is opened by name.
  const openPlace = (name: PlaceName): void => {
    if (name === 'inbox') openWorkspace({ name })
    else if (name === 'audit') openAudit()
    else openPage(name)
  }

  // Has to stay below all the hooks, because React needs them to run in the same order on each
  // draw.
  if (loading) return <div />
  return (
    <>
      <SidebarView
        entries={rows}
        sections={sections}
        t={t}
        create={<NewMenu />}
        tools={
          <>
            <CommandPause />
            <SearchField ref={field} t={t} value={text} shortcut={hostPlatform() === 'darwin' ? '⌘K' : 'Ctrl+K'} onChange={setText} onKeyDown={pressKey} />
            <Places names={places} current={view.name} inboxCount={inboxCount} t={t} onOpen={openPlace} />
          </>
        }
        results={query && <SearchResults query={query} search={search} bots={botsById} groups={groupsById} onOpen={openFound} />}
        row={({ key, entry }) => <Conversation entry={entry} bots={botsById} groups={groupsById} selected={key === current} onOpen={open} />}
        onToggle={({ id, collapsed }) => void peer?.call('sidebar.groups.update', { id, collapsed: !collapsed }).catch(() => {})}
        onSettings={setSection}
        foot={foot}
      >
        {hasMore && <Button variant="ghost" onClick={() => void more()}>{t('workspace.more')}</Button>}
        <Archive />
        {error && (
          <p role="alert" className={styles['error']}>
            {t('workspace.sidebarLoadFailed')} <Button variant="ghost" onClick={() => void refresh()}>{t('common.retry')}</Button>
          </p>
        )}
      </SidebarView>
      {section && <SectionDialog section={section} close={() => setSection(undefined)} />}
    </>
  )
}

/** Shows a conversation at once; that it is the open one and read by now, the brain is told meanwhile. */
function useOpen(current: string | undefined): (key: SidebarKey) => void {
  const { peer } = useRpc()
  const { navigate, focusApproval } = useNavigation()
  const workspace = useWorkspaceSource()
  // Holds the current version of the opening step behind a function that stays the same. Until the
  // first effect has run it does nothing.
  const latest = useRef((_key: SidebarKey): void => {})
  /** In a group, what waits for the person may stand far up. */
  const showRequest = async (groupId: string): Promise<void> => {
    // No peer and a failed call both end in nothing found, and the group just stays open where it
    // is.
    const found = await peer?.call('approvals.groupFocus', { groupId }).catch(() => null)
    // The group may have moved to another topic while the question was under way. Focusing is
    // skipped then, as the request belongs to a conversation no longer shown.
    const isCurrent = workspace.getSnapshot().groups.some(({ id, conversationId }) => id === groupId && conversationId === found?.topicId)
    if (found && isCurrent) focusApproval(groupId, found.approvalId)
  }
  // Without a dependency list this runs after each draw, so the step works with the current key,
  // peer and navigation.
  useEffect(() => {
    latest.current = (conversationKey) => {
      // A click on the open conversation neither navigates again nor sends 'sidebar.open'.
      if (conversationKey === current) return
      // The part before the colon tells the kind: 'group:7' becomes 'group' and '7'.
      const [kind, id] = conversationKey.split(':')
      navigate(kind === 'group' ? { name: 'chat', groupId: id } : { name: 'chat', botId: id })
      peer?.call('sidebar.open', { conversationKey }).catch(() => {})
      // The snapshot is read at the moment of the click. The extra question is asked just for a
      // group whose work is waiting.
      if (kind === 'group' && id && conversationWork(workspace.getSnapshot(), conversationKey) === 'waiting') void showRequest(id)
    }
  })
  // Always the same function, so that the other rows need not be drawn again.
  const [open] = useState(() => (key: SidebarKey): void => latest.current(key))
  return open
}

/** Leads to the search field from everywhere in the window that no dialog covers. */
function useSearchShortcut() {
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    const pressKey = (event: globalThis.KeyboardEvent): void => {
      // Equal values mean that neither or both of Meta and Ctrl are held, so exactly one has to be
      // down. Lower case lets the shortcut work with Caps Lock on, and an event that was already
      // handled is left alone.
      if (event.key.toLowerCase() !== 'k' || event.shiftKey || event.altKey || event.metaKey === event.ctrlKey || event.defaultPrevented) return
      // Meta counts on macOS and Ctrl elsewhere: Ctrl+K on 'darwin' compares false with true and
      // returns. An open dialog also stops it, as the field lies behind it.
      if (event.metaKey !== (hostPlatform() === 'darwin') || document.querySelector('dialog[open]')) return
      event.preventDefault()
      // With the old text selected, the next typing starts a new search. While the list is loading
      // there is no field and nothing happens.
      field.current?.select()
      field.current?.focus()
    }
    document.addEventListener('keydown', pressKey)
    // Without this, a sidebar that is gone would leave its listener on the document.
    return () => document.removeEventListener('keydown', pressKey)
  }, [])
  return field
}
