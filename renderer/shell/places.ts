import type { ComponentType } from 'react'

import { ChatScreen } from '../chat/ChatScreen.tsx'
import { UpdateNotice } from '../panels/UpdateNotice.tsx'
import { SettingsOverlay } from '../settings/SettingsOverlay.tsx'
import { AppPanels } from './AppPanels.tsx'
import type { ViewName } from './navigation.ts'

/** The screens beside the sidebar, by the view that shows them. */
export const screens: Readonly<Partial<Record<ViewName, ComponentType>> & { chat: ComponentType }> = {
  chat: ChatScreen,
}

/** What may stand over any screen; each one decides by itself when it shows. */
export const overlays: readonly ComponentType[] = [AppPanels, SettingsOverlay, UpdateNotice]
