/*
 * Nests the providers that the screens draw on, with Routes innermost. The connection is
 * outermost, the settings come next, and the theme is taken from the settings before navigation,
 * workspace, drafts and updates follow.
 */
import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcProvider } from '../base/RpcProvider.tsx'
import { useSettings } from '../base/settings.ts'
import { SettingsProvider } from '../base/SettingsProvider.tsx'
import { WorkspaceProvider } from '../base/WorkspaceProvider.tsx'
import { ComposerDraftProvider } from '../common/ComposerDraftProvider.tsx'
import { ThemeProvider } from '../kit/ThemeProvider.tsx'
import { UpdatesProvider } from '../panels/UpdatesProvider.tsx'
import { Routes } from './Routes.tsx'

export function App({ systemLocale }: { systemLocale: string }) {
  return (
    <RpcProvider>
      <SettingsProvider systemLocale={systemLocale}>
        <Themed />
      </SettingsProvider>
    </RpcProvider>
  )
}

/** Each provider may use those around it, never those inside. */
function Themed() {
  // A component reads only from providers above it. App renders SettingsProvider itself, so the
  // theme has to be read one level further down, here.
  const { theme } = useSettings()
  return (
    <ThemeProvider theme={theme}>
      <NavigationProvider>
        <WorkspaceProvider>
          <ComposerDraftProvider>
            <UpdatesProvider>
              <Routes />
            </UpdatesProvider>
          </ComposerDraftProvider>
        </WorkspaceProvider>
      </NavigationProvider>
    </ThemeProvider>
  )
}
