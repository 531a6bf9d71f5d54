/*
 * Table-driven checks of how a package's declared settings become stored fields, and of which
 * settings must be asked for. Most expectations compare whole objects, so an extra or missing
 * property fails them too.
 */
import { describe, expect, it } from 'vitest'

import { implicitPluginConfigKeys, type ImportConfig, missingPluginConfigValue, normalizePluginConfigField, type PluginConfigField, pluginConfigFieldVisible, requiresPluginSetup } from './configField.ts'

const plain = { title: 'region', description: 'region', key: 'region', type: 'string', sensitive: false, required: false }
const secret = { sensitive: true, required: true }

// In the first row, "yes" is not strictly true, so required becomes false, and a condition without
// a valid key is dropped rather than thrown. The secret rows lose their default and become
// required strings; only a file keeps its type.
it.each<[string, string, unknown, object]>([
  ['a plain one', 'region', { default: 'eu', required: 'yes', visibleWhen: { key: '1' } }, { ...plain, default: 'eu' }],
  ['a declared secret', 'region', { type: 'number', sensitive: true, default: 5 }, { ...plain, ...secret }],
  ['one whose name tells', 'api_key', { type: 'boolean', default: true }, { ...plain, ...secret, key: 'api_key', title: 'api_key', description: 'api_key' }],
  ['a secret file', 'region', { type: 'file', sensitive: true, default: '/a' }, { ...plain, ...secret, type: 'file' }],
])('reads %s', (_what, key, declared, field) => {
  expect(normalizePluginConfigField(key, declared)).toEqual(field)
})

// In turn: a leading digit, one character over the limit of 64, an unknown type, and a declaration
// that is no object.
it.each([['1st', {}], ['a'.repeat(65), {}], ['a', { type: 'select' }], ['a', 'text']])('refuses %j declared as %j', (key, declared) => {
  expect(() => normalizePluginConfigField(key, declared)).toThrow()
})

it('finds what servers ask for without having declared it', () => {
  // SHOP appears twice but is returned once. REGION is declared, the next two name package
  // folders, and the colon and the lowercase letters keep the last two from matching.
  const servers = { a: { env: { A: '${SHOP} ${SHOP} ${REGION}' }, args: ['${CLAUDE_PLUGIN_ROOT}/a', '${PLUGIN_DATA}', '${secret:TOKEN}', '${lower}'] } }
  expect([...implicitPluginConfigKeys(servers, new Set(['REGION']))]).toEqual(['SHOP'])
})

describe('a setting that depends on another', () => {
  const field = (key: string, more: object): PluginConfigField => ({ ...normalizePluginConfigField(key, {}), ...more })
  const mode = field('mode', { default: 'basic' })
  const detail = field('detail', { required: true, visibleWhen: { key: 'mode', equals: 'advanced' } })
  it('shows once that has its value, and is asked for only then', () => {
    const isShown = (values: ImportConfig) => pluginConfigFieldVisible(detail, [mode, detail], values)
    expect([isShown({}), isShown({ mode: 'advanced' })]).toEqual([false, true])
    // Setup is judged with no typed values, so the default of mode alone decides whether the
    // required detail counts.
    expect([[mode, detail], [{ ...mode, default: 'advanced' }, detail]].map(requiresPluginSetup)).toEqual([false, true])
  })
})

it('knows which values are missing', () => {
  // Zero and false are real answers; blank text and NaN are not.
  expect([undefined, ' ', Number.NaN, 0, false, 'x'].map(missingPluginConfigValue)).toEqual([true, true, true, false, false, false])
})
