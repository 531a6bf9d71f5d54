import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'

import { ThemeProvider } from '../kit/ThemeProvider.tsx'
import { Routes } from './Routes.tsx'
import { RpcProvider } from './RpcProvider.tsx'
import { useSettings } from './settings.ts'
import { SettingsProvider } from './SettingsProvider.tsx'

/** Takes the place of the start-up display. */
export function mountApp(systemLocale: string): void {
  const root = document.getElementById('root')
  if (!root) throw new Error('The page has no root element')
  createRoot(root).render(
    <StrictMode>
      <App systemLocale={systemLocale} />
    </StrictMode>,
  )
}

export function App({ systemLocale = navigator.language }: { systemLocale?: string }) {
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
      <Routes />
    </ThemeProvider>
  )
}
