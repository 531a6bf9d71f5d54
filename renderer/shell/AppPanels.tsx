import { AppPanelDialog } from '../panels/AppPanelDialog.tsx'
import { useNavigation } from './navigation.ts'

/** About, feedback and updates, whoever asks for them. */
export function AppPanels() {
  const { dialog, closeDialog } = useNavigation()
  return dialog?.owner === 'app-panel' && <AppPanelDialog key={dialog.key} panel={dialog.state} close={() => closeDialog(dialog.key)} />
}
