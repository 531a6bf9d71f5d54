import { useStore } from '../base/stores/store.ts'
import { Button } from '../kit/Button.tsx'
import { useT } from '../kit/texts.ts'
import type { MemoryNotices } from '../memory/notices/memoryNotices.ts'
import { Problem } from './Problem.tsx'

/** Tells that what the Bot has remembered could not be read, or an answer was not taken. */
export function MemoryProblem({ notices }: { notices: MemoryNotices }) {
  const t = useT()
  const { error, busy } = useStore(notices, ({ error, busy }) => ({ error, busy }))
  return error && (
    <Problem>
      <p>{t(error)}</p>
      <Button variant="ghost" disabled={busy} onClick={() => void notices.refresh()}>{t('common.retry')}</Button>
    </Problem>
  )
}
