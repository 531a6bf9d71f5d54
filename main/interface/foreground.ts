import type { ShellWindow } from '#platform/shell/api.ts'

/** Whether a person has the window before them. */
export interface Foreground {
  isFocused(): boolean
}

export function trackWindowForeground(window: ShellWindow): Foreground {
  return { isFocused: () => !window.destroyed && window.visible && !window.minimized && window.focused }
}
