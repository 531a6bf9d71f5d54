/*
 * Opens one of the application's panels as a dialog. The state from the navigation is the key into
 * a table that gives the title, the mark and the panel to draw, and the panels themselves take no
 * props.
 */
import type { ComponentType } from 'react'

import type { TextKey } from '#contract/text/dictionary.ts'

import type { AppPanel, DialogProps } from '../base/navigation.ts'
import { AppDialog, type AppDialogProps } from '../kit/dialog/AppDialog.tsx'
import { useT } from '../kit/texts.ts'
import { AboutPanel } from './AboutPanel.tsx'
import { FeedbackPanel } from './FeedbackPanel.tsx'
import { ProfilePanel } from './ProfilePanel.tsx'
import { UpdatesPanel } from './UpdatesPanel.tsx'

/**
 * AppPanel comes from the navigation, and satisfies holds the table to it: a panel named there
 * without an entry here does not compile, so the lookup below always finds one.
 */
const panels = {
  profile: { title: 'appMenu.profile', mark: { icon: 'user', tone: 'violet' }, Panel: ProfilePanel },
  about: { title: 'appMenu.about', mark: { icon: 'info', tone: 'violet' }, Panel: AboutPanel },
  feedback: { title: 'appMenu.feedback', mark: { icon: 'message', tone: 'orange' }, Panel: FeedbackPanel },
  updates: { title: 'appMenu.updates', mark: { icon: 'refresh', tone: 'green' }, Panel: UpdatesPanel },
} as const satisfies Record<AppPanel, { title: TextKey; mark: AppDialogProps['mark']; Panel: ComponentType }>

/** The person's picture, about, feedback and updates, whoever asks for them. */
export function Dialog({ state, close }: DialogProps<'app-panel'>) {
  const t = useT()
  const { title, mark, Panel } = panels[state]
  return (
    <AppDialog title={t(title)} mark={mark} close={close}>
      <Panel />
    </AppDialog>
  )
}
