import type { ComponentType } from 'react'

import type { DialogOwner, DialogProps, ViewName } from '../base/navigation.ts'
import { ChatScreen } from '../chat/ChatScreen.tsx'
import { UpdateNotice } from '../panels/UpdateNotice.tsx'
import { SettingsOverlay } from '../settings/SettingsOverlay.tsx'
import * as found from './places.generated.ts'

/** The screens beside the sidebar, by the view that shows them. */
export const screens: Readonly<Partial<Record<ViewName, ComponentType>> & { chat: ComponentType }> = { ...found.screens, chat: ChatScreen }

/** The dialogs over the window, by the owner that asks for them. */
export const dialogs: Readonly<{ [Owner in DialogOwner]?: ComponentType<DialogProps<Owner>> }> = found.dialogs

/** What may stand over any screen; each one decides by itself when it shows. */
export const overlays: readonly ComponentType[] = [SettingsOverlay, UpdateNotice]
