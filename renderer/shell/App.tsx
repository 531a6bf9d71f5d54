/*
 * Nests the window's providers around `Routes`, with the rpc connection outermost and the settings
 * next. `Themed` is a component of its own because `useSettings` throws outside a
 * `SettingsProvider`, and `App` itself stands outside the one it renders.
 */
import { ThemeProvider } from '../kit/ThemeProvider.tsx'
import { UpdatesProvider } from '../panels/UpdatesProvider.tsx'
import { WorkspaceProvider } from '../sidebar/WorkspaceProvider.tsx'
import { NavigationProvider } from './NavigationProvider.tsx'
import { Routes } from './Routes.tsx'
import { RpcProvider } from './RpcProvider.tsx'
import { useSettings } from './settings.ts'
import { SettingsProvider } from './SettingsProvider.tsx'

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
  // The theme is there even before the brain has told the settings.
  const { theme } = useSettings()
  return (
    <ThemeProvider theme={theme}>
      <NavigationProvider>
        <WorkspaceProvider>
          <UpdatesProvider>
            <Routes />
          </UpdatesProvider>
        </WorkspaceProvider>
      </NavigationProvider>
    </ThemeProvider>
  )
}
