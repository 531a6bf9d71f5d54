/** Has macOS run a command at each login, when the file lies among the person's launch agents. */
export function agentFile(label: string, command: readonly string[]): string {
  const text = (value: string): string => `<string>${value.replaceAll(/[&<>"']/g, (character) => entities[character] ?? '')}</string>`
  const entries = [
    `<key>Label</key>${text(label)}`,
    `<key>ProgramArguments</key><array>${command.map(text).join('')}</array>`,
    `<key>AssociatedBundleIdentifiers</key><array>${text('app.veskbot.desktop')}</array>`,
    '<key>RunAtLoad</key><true/>',
    '<key>KeepAlive</key><false/>',
  ]
  return `<?xml version="1.0" encoding="UTF-8"?><plist version="1.0"><dict>${entries.join('')}</dict></plist>`
}

const entities: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&apos;' }
