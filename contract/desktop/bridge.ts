import type * as z from 'zod'

import type { ProviderImportDecision, ProviderImportResultSchema } from '../providers/importDecision.ts'
import type { BackgroundPreferencesPatch } from '../wire/preferences.ts'
import type { DesktopBackgroundMethods, DesktopRestartResultSchema, IndependentBackgroundMethods } from './background.ts'
import type { LiveIslandSupport } from './liveIslandSupport.ts'
import type { StartupLabels } from './startupLabels.ts'
import type { StartupProgressEvent } from './startupProgress.ts'
import type { StartupSnapshot } from './startupSnapshot.ts'
import type { DesktopUpdateAction, DesktopUpdateState } from './updates.ts'

type Unsubscribe = () => void
/** The page's own, by a name that both Node.js and pages know. */
type PagePort = InstanceType<typeof MessagePort>
type Requested = z.infer<typeof DesktopRestartResultSchema>
type BrainState = z.infer<(typeof DesktopBackgroundMethods)['background.state']['result']>
type ServiceState = z.infer<(typeof IndependentBackgroundMethods)['background.serviceState']['result']>

/** `veskbot`, the main page's way out of its window. */
export interface MainBridge {
  readonly platform: string
  readonly liveIsland: LiveIslandSupport
  restartApp(): Promise<Requested>
  /** Only a window that the person has before them can apply an offer. */
  resolveProviderImport(decision: ProviderImportDecision): Promise<z.infer<typeof ProviderImportResultSchema>>
  readonly background: {
    state(): Promise<BrainState>
    restart(): Promise<Requested>
    serviceState(): Promise<ServiceState>
    preferences(patch: BackgroundPreferencesPatch): Promise<ServiceState>
    /** Ends the application and its owner. */
    stopService(): Promise<Requested>
  }
  /** Asks for the port to the brain, and gives each one that comes. A new port takes the place of the last. */
  onPort(callback: (port: PagePort, options: { scheduled: boolean }) => void): Unsubscribe
  onBrowserFrames(callback: (botId: string, port: PagePort, groupId: string | undefined) => void): Unsubscribe
  readonly updates: {
    run(action: DesktopUpdateAction['action']): Promise<DesktopUpdateState>
    onState(callback: (state: DesktopUpdateState) => void): Unsubscribe
  }
  systemProxy(): Promise<string | null>
  exportLogs(): Promise<'saved' | 'canceled' | 'failed'>
}

/** `veskbotStartup`, what the page needs before its application has loaded. */
export interface StartupBridge {
  /** The system draws the window's controls over the page, which keeps a strip free for them. */
  readonly titleOverlay: boolean
  locale(): Promise<string>
  labels(): Promise<StartupLabels | null>
  /** Settles when the interface process serves everything that the application calls. */
  ready(): Promise<void>
  read(): Promise<StartupSnapshot | null>
  save(snapshot: StartupSnapshot): Promise<void>
  clear(): Promise<void>
  timing(record: { method: string; durationMs: number; ok: boolean }): void
  onProgress(listener: (event: StartupProgressEvent) => void): Unsubscribe
}

/** `veskbotSkillDrop`, which gives dropped files an id for one use; null when they can't be taken. */
export type SkillDropBridge = (files: readonly File[]) => Promise<string | null>
