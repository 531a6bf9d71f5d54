import type { ComponentType } from 'react'

/**
 * What the gallery shows, by name: each export of a "*.gallery.tsx" file anywhere among the pages is one of its pages.
 */
export const pages: ReadonlyMap<string, ComponentType> = new Map(
  Object.values(import.meta.glob<Record<string, ComponentType>>('../**/*.gallery.tsx', { eager: true })).flatMap((file) =>
    Object.entries(file),
  ),
)
