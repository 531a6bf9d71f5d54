/** What the main window's bridge asks of the interface process. */
export const STARTUP_SNAPSHOT_CHANNEL = 'veskbot:startup-snapshot'
export const SYSTEM_PROXY_CHANNEL = 'veskbot:system-proxy'
export const SKILL_DROP_CHANNEL = 'veskbot:skill-drop'
export const BACKGROUND_CHANNEL = 'veskbot:background'
export const DESKTOP_RESTART_CHANNEL = 'veskbot:restart-app'
export const EXPORT_LOGS_CHANNEL = 'veskbot:export-logs'
export const UPDATES_CHANNEL = 'veskbot:updates'

/** What it only tells the process. */
export const RENDERER_READY_CHANNEL = 'veskbot:renderer-ready'
export const STARTUP_TIMING_CHANNEL = 'veskbot:startup-timing'
export const FIRST_SCREEN_CHANNEL = 'veskbot:first-screen-ready'

/** What the process pushes; the first two carry a port. */
export const BUSINESS_PORT_CHANNEL = 'veskbot:port'
export const BROWSER_FRAMES_CHANNEL = 'veskbot:browser-frames'
export const STATUS_CHANNEL = 'veskbot:status'
export const STARTUP_PROGRESS_CHANNEL = 'veskbot:startup-progress'
export const UPDATES_STATE_CHANNEL = 'veskbot:updates-state'

/** Given to the bridge of a window whose controls the system draws over the page. */
export const TITLE_OVERLAY_ARG = '--veskbot-title-overlay'

/** Given to the attachment converter's bridge, with the channel on which it asks for its job. */
export const CONVERSION_CHANNEL_ARG = '--attachment-channel='
