import { type RefObject, useEffect, useRef } from 'react'

import type { Approval } from '#contract/approvals/approval.ts'

import { useNavigation } from '../../base/navigation.ts'
import { showRow } from '../../kit/showRow.ts'

/** Leads the person once to the request that the group was opened for. */
export function useApprovalFocus(scroller: RefObject<HTMLElement | null>, requests: readonly Approval[] | undefined): void {
  const { view } = useNavigation()
  const focus = view.name === 'chat' ? view.approvalFocus : undefined
  const answered = useRef<typeof focus>(undefined)
  const isListed = requests?.some(({ id }) => id === focus?.id) ?? false
  useEffect(() => {
    if (!focus || !isListed || answered.current === focus) return
    answered.current = focus
    // The list draws the row first, which it can't in the middle of drawing.
    queueMicrotask(() => {
      const row = scroller.current && showRow(scroller.current, `approval:${focus.id}`)
      row?.querySelector<HTMLElement>('button:enabled')?.focus({ preventScroll: true })
    })
  }, [focus, isListed, scroller])
}
