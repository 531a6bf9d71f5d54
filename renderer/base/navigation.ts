import { createContext, useContext } from 'react'

import type { BotPanelTab } from '#contract/app/navigation.ts'
import type { ConnectionTarget } from '#contract/connectors/availability.ts'
import type { ProviderImportPreview } from '#contract/providers/import.ts'

export interface ChatView {
  name: 'chat'
  botId?: string
  groupId?: string
  topicId?: string
  /** Of an earlier topic of a group, which nobody else here knows. */
  topicTitle?: string
  /** Names a topic that begins with its first message. */
  draftId?: string
  threadId?: string
  /** What the screen is to do once when it opens. */
  focus?: { messageId: string; toolCallId?: string }
  approvalFocus?: { id: string }
  groupPanel?: string
}

export interface ConnectionsView {
  name: 'connectors'
  knowledgeSourceId?: string
  /** Opens a connection, or sets up the app of that id. */
  connection?: { id: string; connectorId?: string | undefined; target?: ConnectionTarget | undefined; section?: 'access' | 'advanced' | undefined }
  /** Opens the keys, on one of them if it is named. */
  tokens?: { secretName?: string | undefined }
}

/** What the window shows beside its sidebar, one at a time. */
export type View =
  | ChatView
  | { name: 'inbox' }
  | { name: 'audit'; auditBotId?: string; auditGroupId?: string }
  | { name: 'routines' }
  | ConnectionsView
  | { name: 'teach'; botId?: string }
export type ViewName = View['name']
export type PageName = Exclude<ViewName, 'chat' | 'inbox' | 'audit'>

export interface BotPanel {
  botId: string
  tab: BotPanelTab
  skillId?: string
  /** Topics that were just imported; a new key shows them again. */
  importedBatch?: { id: string; key: string }
}

export type SettingsSection = 'general' | 'models' | 'permissions' | 'computer' | 'routines' | 'remote' | 'browser'
export type SettingsTarget = 'network-proxy' | 'passwords' | 'direct-runs' | 'vesk-model' | `provider:${string}`

export interface SettingsOverlay {
  section: SettingsSection
  /** What the page brings into view. */
  target?: SettingsTarget
}

export type AppPanel = 'profile' | 'about' | 'feedback' | 'updates'

/** What each dialog over the window is about, by the name of whoever shows it. */
interface DialogStates {
  'app-panel': AppPanel
  'provider-import': ProviderImportPreview
  'about-you': {
    /** Asks for the day's budget to be raised; another one asks again. */
    budgetFocus?: string
  }
  'project-memory': { projectId: string | null; name?: string }
  'new-chat': { kind: 'bot' | 'group'; target?: { kind: 'role' | 'group'; id: string; version: number } }
}
export type DialogOwner = keyof DialogStates
/** The key tells one showing from the next. */
export type Dialog<Owner extends DialogOwner = DialogOwner> = {
  [Name in Owner]: { owner: Name; key: string; state: DialogStates[Name] }
}[Owner]

/** What a dialog is shown with, whoever opens it. */
export interface DialogProps<Owner extends DialogOwner> {
  state: DialogStates[Owner]
  close: () => void
}

export type TeamOverlay =
  | { name: 'team' }
  | { name: 'template'; id: string }
  | { name: 'share'; target: { groupId: string } | { botIds: readonly string[] } }
  | { name: 'professions' }
export type WorkspaceTarget = TeamOverlay | { name: 'inbox' } | { name: 'profile'; botId: string; target?: BotPanelTab }

export interface NavigationState {
  view: View
  botPanel?: BotPanel
  settingsOverlay?: SettingsOverlay
  dialog?: Dialog
  teamOverlay?: TeamOverlay
  /** How often each owner's data was declared outdated. */
  revisions: Readonly<Partial<Record<string, number>>>
}

export interface NavigationOperations {
  /** Goes to a view; what stood over the one before closes. */
  navigate: (view: View) => void
  /** Takes back a request to show a message, unless a newer one has come. */
  consumeChatFocus: (focus: ChatView['focus']) => void
  /** Shows a request of the group that is open, unless the person has gone elsewhere. */
  focusApproval: (groupId: string, id: string) => void
  /** Opens the panel beside the Bot's conversation, or with `keepChat` beside whatever is shown. */
  openBotPanel: (botId: string, tab?: BotPanelTab, keepChat?: boolean, skillId?: string) => void
  openImportedTopic: (botId: string, topicId: string, importId?: string) => void
  closeBotPanel: () => void
  openWorkspace: (target: WorkspaceTarget) => void
  /** Leaves the inbox for what was there before. */
  closeWorkspace: () => void
  openSettings: (section: SettingsSection | 'passwords', target?: SettingsTarget) => void
  openBotPermissions: (botId: string) => void
  closeSettings: () => void
  openPage: (name: PageName) => void
  closePage: (name: PageName) => void
  showDialog: (dialog: Dialog | ((current: Dialog | undefined) => Dialog | undefined)) => void
  closeDialog: (key: string) => void
  bumpRevision: (owner: string) => void
  openAudit: (botId?: string, groupId?: string) => void
  closeAudit: () => void
  closeTeamOverlay: () => void
}

export type NavigationContextValue = NavigationState & NavigationOperations

export const NavigationContext = createContext<NavigationContextValue | undefined>(undefined)

export function useNavigation(): NavigationContextValue {
  const navigation = useContext(NavigationContext)
  if (!navigation) throw new Error('useNavigation must be used inside NavigationProvider')
  return navigation
}
