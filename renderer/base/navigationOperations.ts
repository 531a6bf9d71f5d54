/*
 * Turns each navigation request into an updater from one state to the next and hands it to
 * `change`, which the caller supplies. Two paths lead to another view: `goTo` replaces it and
 * closes the overlays, while `enter` also records in `returns` where closing it leads. Requests
 * that concern only a panel or an overlay patch that field and leave the view alone.
 */
import type { NavigationOperations, NavigationState, View, ViewName } from './navigation.ts'

export interface State extends NavigationState {
  /** Where closing a view leads, kept when it opens from another one. */
  returns: Readonly<Partial<Record<ViewName, View>>>
}

/** Each operation starts from the state of its moment, so that several in a row add up. */
export function createNavigationOperations(change: (next: (state: State) => State) => void): NavigationOperations {
  const patch = (part: Partial<State>): void => change((state) => ({ ...state, ...part }))
  // The recorded way back is not removed, so closing twice leads to the same view.
  const closePage = (name: ViewName): void => change((state) => goTo(state, state.returns[name] ?? { name: 'chat' }))
  const openBotPanel: NavigationOperations['openBotPanel'] = (botId, tab = 'details', keepChat = false, skillId) =>
    change((state) => ({
      ...(keepChat || isChatOf(state.view, botId) ? state : goTo(state, { name: 'chat', botId })),
      teamOverlay: undefined,
      botPanel: { botId, tab, skillId },
    }))

  return {
    navigate: (view) => change((state) => goTo(state, view)),
    // Compares by identity, so a newer request for the very same message survives the end of an
    // older one.
    consumeChatFocus: (focus) =>
      change((state) => (state.view.name === 'chat' && state.view.focus === focus ? { ...state, view: returnTarget(state.view) } : state)),
    focusApproval: (groupId, id) =>
      change((state) => (state.view.name === 'chat' && state.view.groupId === groupId ? { ...state, view: { ...state.view, approvalFocus: { id } } } : state)),
    openBotPanel,
    openImportedTopic(botId, topicId, importId) {
      // The key is made outside the updater, which therefore gives the same result if it is run
      // again. Without an import id the panel closes.
      const importedBatch = importId === undefined ? undefined : { id: importId, key: crypto.randomUUID() }
      change((state) => ({
        ...goTo(state, { name: 'chat', botId, topicId }),
        botPanel: importedBatch && { botId, tab: 'topics', importedBatch },
      }))
    },
    closeBotPanel: () => patch({ botPanel: undefined }),
    openWorkspace(target) {
      if (target.name === 'inbox') change((state) => ({ ...enter(state, target), botPanel: undefined }))
      else if (target.name === 'profile') openBotPanel(target.botId, target.target)
      else patch({ teamOverlay: target })
    },
    // Does nothing unless the inbox is showing, so a late call can't pull the person out of
    // another view.
    closeWorkspace: () => change((state) => (state.view.name === 'inbox' ? goTo(state, state.returns.inbox ?? { name: 'chat' }) : state)),
    openSettings: (section, target) =>
      patch({
        dialog: undefined,
        settingsOverlay: section === 'passwords' ? { section: 'permissions', target: 'passwords' } : { section, target },
      }),
    // The settings have to be closed first: when the Bot's chat is already open, `openBotPanel`
    // skips `goTo` and would leave them standing over the panel.
    openBotPermissions(botId) {
      patch({ settingsOverlay: undefined })
      openBotPanel(botId, 'permissions')
    },
    closeSettings: () => patch({ settingsOverlay: undefined }),
    openPage: (name) => change((state) => enter(state, { name })),
    closePage,
    showDialog: (dialog) => change((state) => ({ ...state, dialog: typeof dialog === 'function' ? dialog(state.dialog) : dialog })),
    closeDialog: (key) => change((state) => (state.dialog?.key === key ? { ...state, dialog: undefined } : state)),
    // An owner not counted yet starts from 0, so its first bump gives 1.
    bumpRevision: (owner) =>
      change((state) => ({ ...state, revisions: { ...state.revisions, [owner]: (state.revisions[owner] ?? 0) + 1 } })),
    openAudit: (auditBotId, auditGroupId) => change((state) => enter(state, { name: 'audit', auditBotId, auditGroupId })),
    closeAudit: () => closePage('audit'),
    closeTeamOverlay: () => patch({ teamOverlay: undefined }),
  }
}

/**
 * The panel survives only if the new view is the chat with its own Bot, whatever the topic.
 */
function goTo(state: State, view: View): State {
  const { botPanel } = state
  return {
    ...state,
    view,
    botPanel: botPanel && isChatOf(view, botPanel.botId) ? botPanel : undefined,
    settingsOverlay: undefined,
    dialog: undefined,
    teamOverlay: undefined,
  }
}

/** Goes to a view that the person will come back from. */
function enter(state: State, view: View): State {
  const next = goTo(state, view)
  // From the chat with Bot a, opening "routines" stores that chat under "routines". Opening
  // "routines" again changes no entry, or closing it would lead back to itself.
  return state.view.name === view.name ? next : { ...next, returns: { ...state.returns, [view.name]: returnTarget(state.view) } }
}

/**
 * A group's chat may name a Bot too, but doesn't count as the chat with that Bot.
 */
const isChatOf = (view: View, botId: string): boolean => view.name === 'chat' && !view.groupId && view.botId === botId

/** The view without what it was asked to do once, which coming back must not repeat. */
function returnTarget(view: View): View {
  return view.name === 'chat' ? { ...view, focus: undefined, approvalFocus: undefined, groupPanel: undefined } : view
}
