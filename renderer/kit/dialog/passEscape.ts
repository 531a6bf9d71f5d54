/** In the order in which they opened: Escape is for the last. */
const dialogs: HTMLDialogElement[] = []

/**
 * Makes Escape a "cancel" event of the dialog that it is for, until the result is called. A browser's own such event
 * can be refused only once: at the next Escape it closes the dialog under whoever still shows it.
 */
export function passEscape(dialog: HTMLDialogElement): () => void {
  const pressKey = (event: KeyboardEvent): void => {
    if (event.key !== 'Escape' || event.isComposing || event.defaultPrevented || dialogs.at(-1) !== dialog) return
    event.preventDefault()
    dialog.dispatchEvent(new Event('cancel', { cancelable: true }))
  }
  dialogs.push(dialog)
  document.addEventListener('keydown', pressKey)
  return () => {
    dialogs.splice(dialogs.indexOf(dialog), 1)
    document.removeEventListener('keydown', pressKey)
  }
}
