import type { MainBridge, SkillDropBridge, StartupBridge } from '#contract/desktop/bridge.ts'

/** What the main window's process puts into the page; all of it is missing where the page is opened elsewhere. */
declare global {
  interface Window {
    readonly veskbot?: MainBridge
    readonly veskbotStartup?: StartupBridge
    readonly veskbotSkillDrop?: SkillDropBridge
  }
}
