import type { ReactNode } from 'react'

import { FileName } from './FileName.tsx'
import { externalUrl, topicReference } from './references.ts'
import { TopicReference } from './TopicReference.tsx'

/** A link leads to a topic of this application, to the person's browser or to a file of the Bot's; one that leads elsewhere is plain text. */
export function MarkdownLink({ href, children }: { href: string; children: ReactNode }) {
  const topic = topicReference(href)
  if (topic) return <TopicReference target={topic}>{children}</TopicReference>
  const address = externalUrl(href)
  if (!address) return <FileName name={decoded(href)}>{children}</FileName>
  return <a href={address} target="_blank" rel="noopener noreferrer">{children}</a>
}

function decoded(href: string): string {
  try {
    return decodeURIComponent(href)
  } catch {
    return href
  }
}
