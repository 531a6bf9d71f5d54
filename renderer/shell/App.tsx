import { ThemeProvider } from '../kit/ThemeProvider.tsx'
import { WorkspaceProvider } from '../sidebar/WorkspaceProvider.tsx'
import { useStartupDisplay } from '../startup/display.ts'
import { Routes } from './Routes.tsx'
import { RpcProvider } from './RpcProvider.tsx'
import { useSettings } from './settings.ts'
import { SettingsProvider } from './SettingsProvider.tsx'

export function App() {
  const { systemLocale = navigator.language } = useStartupDisplay() ?? {}
  return (
    <RpcProvider>
      <SettingsProvider systemLocale={systemLocale}>
        <Themed />
      </SettingsProvider>
    </RpcProvider>
  )
}

function Themed() {
  const { theme } = useSettings()
  return (
    <ThemeProvider theme={theme}>
      <WorkspaceProvider>
        <Routes />
      </WorkspaceProvider>
    </ThemeProvider>
  )
}
