import type { ComponentType } from 'react'

import type { ViewName } from '../base/navigation.ts'
import { ChatScreen } from '../chat/ChatScreen.tsx'
import { UpdateNotice } from '../panels/UpdateNotice.tsx'
import { SettingsOverlay } from '../settings/SettingsOverlay.tsx'
import { Dialogs } from './Dialogs.tsx'
import { screens as found } from './places.generated.ts'

/** The screens beside the sidebar, by the view that shows them. */
export const screens: Readonly<Partial<Record<ViewName, ComponentType>> & { chat: ComponentType }> = { ...found, chat: ChatScreen }

/** What may stand over any screen; each one decides by itself when it shows. */
export const overlays: readonly ComponentType[] = [Dialogs, SettingsOverlay, UpdateNotice]
