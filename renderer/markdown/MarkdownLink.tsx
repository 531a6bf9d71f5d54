import type { ReactNode } from 'react'

import { externalUrl, topicReference } from './references.ts'
import { TopicReference } from './TopicReference.tsx'

/** A link leads to a topic of this application or to the person's browser; one that leads elsewhere is plain text. */
export function MarkdownLink({ href, children }: { href: string; children: ReactNode }) {
  const topic = topicReference(href)
  if (topic) return <TopicReference target={topic}>{children}</TopicReference>
  const address = externalUrl(href)
  return address ? <a href={address} target="_blank" rel="noopener noreferrer">{children}</a> : children
}
