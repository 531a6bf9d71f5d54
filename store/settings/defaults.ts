/*
 * Holds the fallback of each setting that must have a value, and names the ones that may be
 * missing. The settings repository builds the list of keys it reads from both, and falls back on a
 * clone of the defaults where a row is missing or can't be read. Object.freeze is shallow, so the
 * nested arrays and the record stay mutable: whoever hands them out has to copy them first, as
 * that repository does with structuredClone.
 */
import { LIVE_ISLAND_KINDS } from '#contract/settings/liveIsland.ts'
import type { Settings } from '#contract/settings/settings.ts'

/**
 * Shared with the defaults below, so that code which needs this one fallback and the full record
 * can't drift apart.
 */
export const DEFAULT_BROWSER_EXTENSION_PREFERENCE = 'user'

/** The settings that always have a value. */
export const DEFAULT_SETTINGS: Readonly<Settings> = Object.freeze({
  defaultModel: null,
  auxiliaryModel: null,
  acpDefaultBotId: null,
  backgroundCommandLimitMinutes: 120,
  commandLogRetention: {},
  memoryDreamEnabled: false,
  memoryDreamLocalOnly: false,
  memoryDreamCostUsd: 0.05,
  memoryExtractionDailyCostUsd: 0.5,
  memoryExtractionDailyTokens: 2_000_000,
  language: 'system',
  theme: 'system',
  chatFontSize: 'medium',
  liveIsland: true,
  liveIslandContent: 'full',
  liveIslandKinds: [...LIVE_ISLAND_KINDS],
  onboardingCompleted: false,
  browserExtensionPreference: DEFAULT_BROWSER_EXTENSION_PREFERENCE,
  openAtLogin: false,
  showTrayIcon: true,
  closeToTrayHintShown: false,
  yoloUnisolatedCommands: false,
  strictSandbox: false,
  sandboxOutsideCommands: [],
  sandboxAutoOutsideCommands: [],
  sandboxAutoWritePaths: [],
  sandboxAutoLocalServices: [],
  sandboxAutoSystemServices: [],
})

/** The settings that are absent until somebody stores them. */
export const OPTIONAL_KEYS = ['userAvatar', 'personalTodoView', 'personalTodoStatuses', 'yoloUnisolatedCommandsAt'] as const
