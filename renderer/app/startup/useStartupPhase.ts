import { useEffect, useState } from 'react'

/** What the owner does at this moment of its start, as soon as it says so. */
export function useStartupPhase(): string | null {
  const [phase, setPhase] = useState<string | null>(null)
  useEffect(() => window.veskbotStartup?.onProgress((event) => setPhase(event.phase)), [])
  return phase
}
