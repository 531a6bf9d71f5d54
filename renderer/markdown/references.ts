export interface TopicTarget {
  conversationId: string
  messageId: string | undefined
}

/** The topic that a link leads to: "veskbot://topic/ID", with "?message=ID" for one of its messages. */
export function topicReference(href: string): TopicTarget | undefined {
  const url = href.startsWith('veskbot://topic/') ? URL.parse(href) : null
  if (url?.protocol !== 'veskbot:' || url.host !== 'topic') return undefined
  try {
    const conversationId = decodeURIComponent(url.pathname.replace(/^\/+/, ''))
    return conversationId ? { conversationId, messageId: url.searchParams.get('message') || undefined } : undefined
  } catch {
    return undefined
  }
}

/** An address that may be opened in the person's browser: only the web, and without a password in it. */
export const externalUrl = (href: string): string | undefined => webUrl(href)?.href

/** The address of an image on the web. */
export const imageUrl = (src: string | undefined): URL | undefined => (src === undefined ? undefined : webUrl(src))

function webUrl(text: string): URL | undefined {
  const url = URL.parse(text)
  return url && /^https?:$/.test(url.protocol) && !url.username && !url.password ? url : undefined
}
