/*
 * Fits `Combobox` with texts from `useComboboxText` and lets the label serve as the placeholder
 * too.
 */
import { Combobox, type ComboboxProps } from './Combobox.tsx'
import { useComboboxText } from './useComboboxText.ts'

export interface AppSelectProps
  extends Pick<ComboboxProps, 'label' | 'value' | 'options' | 'disabled' | 'variant' | 'hideLabel' | 'searchPlaceholder'> {
  change: (value: string) => void
}

/** The choice of one among many, in the words of the interface. */
export function AppSelect({ label, change, searchPlaceholder, ...rest }: AppSelectProps) {
  // Spread before `searchPlaceholder` is set, so the caller's own wins and theirs is the fallback.
  const texts = useComboboxText()
  return (
    <Combobox
      {...rest}
      {...texts}
      label={label}
      placeholder={label}
      onValueChange={change}
      searchPlaceholder={searchPlaceholder ?? texts.searchPlaceholder}
    />
  )
}
