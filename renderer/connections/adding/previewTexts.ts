import type { PluginConfigField } from '#contract/plugins/configField.ts'
import type { ManifestServer } from '#contract/plugins/manifest.ts'

/** A command as it would be typed, with its words told apart. */
export const commandText = ({ command, args }: Extract<ManifestServer, { transport: 'stdio' }>): string =>
  [command, ...args].map((word) => (word === '' || /\s/.test(word) ? JSON.stringify(word) : word)).join(' ')

/** A key as its package calls it, without the prefix that it was stored under. */
export function keyTitle(name: string, fields: readonly Pick<PluginConfigField, 'key' | 'title'>[]): string {
  const field = fields.find(({ key }) => name === key || name.endsWith(`_${key}`))
  return field?.title ?? name.replace(/^IMPORT_[\dA-F]+_(?:S\d+_)?/, '')
}
