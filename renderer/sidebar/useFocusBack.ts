import { type RefObject, useEffect } from 'react'

/** When a field goes that had the focus, the row that comes back in its place has it. */
export function useFocusBack(field: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const place = field.current?.parentElement
    return () => {
      if (document.activeElement === document.body) place?.querySelector<HTMLElement>('button:enabled')?.focus({ preventScroll: true })
    }
  }, [field])
}
