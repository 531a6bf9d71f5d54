/*
 * Shows one of three panels in a dialog, with title, mark and content looked up in one table by
 * the panel's key.
 */
import type { ComponentType } from 'react'

import type { TextKey } from '#contract/text/dictionary.ts'

import { AppDialog, type AppDialogProps } from '../kit/dialog/AppDialog.tsx'
import { useT } from '../shell/settings.ts'
import { AboutPanel } from './AboutPanel.tsx'
import { FeedbackPanel } from './FeedbackPanel.tsx'
import { UpdatesPanel } from './UpdatesPanel.tsx'

/**
 * The satisfies clause checks each entry without widening it, so the keys stay exact for the type
 * below.
 */
const panels = {
  about: { title: 'appMenu.about', mark: { icon: 'info', tone: 'violet' }, Panel: AboutPanel },
  feedback: { title: 'appMenu.feedback', mark: { icon: 'message', tone: 'orange' }, Panel: FeedbackPanel },
  updates: { title: 'appMenu.updates', mark: { icon: 'refresh', tone: 'green' }, Panel: UpdatesPanel },
} as const satisfies Record<string, { title: TextKey; mark: AppDialogProps['mark']; Panel: ComponentType }>

/**
 * Derived from the table, so a new entry there becomes a valid panel by itself.
 */
export type AppPanel = keyof typeof panels

export function AppPanelDialog({ panel, close }: { panel: AppPanel; close: () => void }) {
  const t = useT()
  const { title, mark, Panel } = panels[panel]
  return (
    <AppDialog title={t(title)} mark={mark} close={close}>
      <Panel />
    </AppDialog>
  )
}
