import type { TextKey } from '#contract/text/dictionary.ts'

/** What to say about the network access of commands on the platform that the page's bridge names. */
export function commandNetworkNoteKey(platform: string | undefined, allowed: boolean): TextKey {
  switch (platform) {
    case 'darwin':
    case 'linux': return allowed ? 'permissions.networkOn' : 'permissions.networkOff'
    case 'win32': return allowed ? 'permissions.networkOnWindows' : 'permissions.networkOffWindows'
    default: return allowed ? 'permissions.networkOnUnknown' : 'permissions.networkOffUnknown'
  }
}

/** How it stands with a command that may run outside the sandbox. */
export function directRunPermissionStatusKey(source: 'auto' | 'user', strictIsolation: boolean): TextKey {
  if (source === 'auto') return 'permissions.sandboxAutoOutside'
  return strictIsolation ? 'permissions.sandboxUserOutsidePaused' : 'permissions.sandboxUserOutside'
}
