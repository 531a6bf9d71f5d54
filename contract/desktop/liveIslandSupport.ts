export type LiveIslandSupport = 'supported' | 'wayland' | 'no_display'

/** Whether this desktop session can show the live island: on Linux it needs an X display of its own. */
export function liveIslandSupport(platform: string, environment: Readonly<Record<string, string | undefined>>): LiveIslandSupport {
  if (platform !== 'linux') return 'supported'
  if (environment['XDG_SESSION_TYPE'] === 'wayland' || environment['WAYLAND_DISPLAY']) return 'wayland'
  return environment['DISPLAY'] ? 'supported' : 'no_display'
}
