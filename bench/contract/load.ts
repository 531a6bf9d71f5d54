import { argv, memoryUsage, stdout } from 'node:process'

// Loads nothing, the joined contract, or that with all of its schemas made, and tells the memory that it then takes.
const [, , what] = argv
if (what !== 'nothing') {
  const [{ Methods }, { Events }] = await Promise.all([import('#contract/methods.ts'), import('#contract/events.ts')])
  if (what === 'schemas') for (const table of [Methods, Events]) Object.values(table)
}
stdout.write(String(memoryUsage.rss()))
