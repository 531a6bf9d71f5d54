/** An HTTP or HTTPS proxy of the system: scheme, host and port, nothing else. */
export const SYSTEM_PROXY_URL = /^https?:\/\/(?:[A-Za-z0-9.-]{1,253}|\[[\dA-Fa-f:.]{2,45}\]):\d{1,5}$/
