const ADDRESS = /https?:\/\/\S*/gi
const UNSEEN = /[\p{Cc}\p{Cf}\p{Zl}\p{Zp}\s]+/gu

/** One short line of a text that somebody else wrote; of addresses only the site stays. */
export function safeAuditText(text = '', limit = 200): string {
  const line = text.replace(ADDRESS, (address) => URL.parse(address)?.hostname ?? '').replace(UNSEEN, ' ').trim()
  if (line.length <= limit) return line
  return `${line.slice(0, limit - 1).replace(/[\uD800-\uDBFF]$/, '')}…`
}
