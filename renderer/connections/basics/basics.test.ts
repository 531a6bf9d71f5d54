/*
 * Checks the helpers behind the connection controls: choosing one language of a text, turning
 * errors into text keys, naming a link, wording times and merging operation records. The functions
 * are called directly with fixed input, without rendering or a peer, and the tests change no
 * shared state.
 */
import { expect, test } from 'vitest'

import type { ConnectorOperation } from '#contract/connectors/operation.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { connectorError, connectorSymlinkItem } from './connectorError.ts'
import { localText } from './localText.ts'
import { relativeTime } from './relativeTime.ts'
import { mergeOperation, type OperationRow } from './useConnectorOperations.ts'

// "A / B" stays whole because neither half has Chinese characters. "中文 / 更多 / More" is split at
// its second separator, since after the first one the right half still holds Chinese.
test.each([
  ['搜索 / Search', '搜索', 'Search'],
  ['Search / 搜索', '搜索', 'Search'],
  ['A / B', 'A / B', 'A / B'],
  ['Same / Same', 'Same', 'Same'],
  ['中文 / 更多 / More', '中文 / 更多', 'More'],
  [undefined, '', ''],
])('%s is told in one language', (text, chinese, english) => expect([localText(text, 'zh'), localText(text, 'en')]).toEqual([chinese, english]))

const { timeout, closed, invalidParams, pluginImportInvalid, connectorStale, cancelled } = RpcErrorCodes
// One message can mean two things depending on its code, as the first two rows show. An unknown
// paste reason falls back to its code, and "toString" must not be found as an inherited property
// of the reasons table.
test.each([
  ['connector_confirmation_ended', timeout, 'connectors.nativeConfirmationTimedOut'],
  ['connector_confirmation_ended', closed, 'connectors.offline'],
  ['connector_paste_json', pluginImportInvalid, 'connectors.paste.error.json'],
  ['connector_paste_unheardOf', pluginImportInvalid, 'connectors.invalid'],
  ['connector_import_symlink:skills/notes', pluginImportInvalid, 'connectors.importSymlink'],
  ['outside_sandbox_cancelled', cancelled, 'connectors.outsideSandbox.cancelled'],
  ['connector_stale', connectorStale, 'connectors.stale'],
  ['toString', invalidParams, 'connectors.invalid'],
  ['whatever', 1, 'connectors.failed'],
])('%s (%i) is explained', (message, code, key) => expect(connectorError(new RpcError(code, message))).toBe(key))

test('a link in a package is named unless its name may be a key', () => {
  const named = (item: string) => connectorSymlinkItem(new RpcError(pluginImportInvalid, `connector_import_symlink:${item}`))
  // Blanks around the name are trimmed, an empty name counts as none, and one segment that looks
  // like a key withholds the whole path.
  expect([named(' skills/notes '), named(''), named(`a/sk-${'a1'.repeat(20)}`), connectorSymlinkItem(new Error('x'))]).toEqual(['skills/notes', undefined, undefined, undefined])
})

test('moments are told from now', () => {
  const now = Date.parse('2026-03-04T08:00:00Z')
  // Math.round takes halves upwards, so the two directions differ: -90 seconds are -1.5 minutes
  // and become -1, while 90 become 2. The same happens with 45 days, which are 1.5 months.
  const seconds = [-30, -90, 90, -89 * 60, -45 * 86_400, 45 * 86_400, -400 * 86_400]
  expect(seconds.map((distance) => relativeTime(new Date(now + distance * 1000).toISOString(), 'en', now))).toEqual([
    '30 seconds ago', '1 minute ago', 'in 2 minutes', '1 hour ago', 'last month', 'in 2 months', 'last year',
  ])
})

test('of an operation the newest record holds, and of many the last sixty', () => {
  const operation = (id: string, revision: number): ConnectorOperation => ({
    id, installationId: 'i', connectorId: null, kind: 'enable', state: 'running', phase: 'starting', failureCode: null, revision, createdAt: '',
  })
  const given: OperationRow = { id: 'a', installationId: 'i', connectorId: null, operation: operation('a', 3), attempts: 7, unknown: false }
  // An equal revision is no news, so the same row stays with its seven attempts; the higher
  // revision below starts the count at 0 again.
  expect(mergeOperation([given], operation('a', 3))).toEqual([given])
  expect(mergeOperation([given], operation('a', 4))[0]).toMatchObject({ attempts: 0, operation: { revision: 4 } })
  // Of 61 records merged one after the other the first, with id "0", is dropped.
  const many = Array.from({ length: 61 }, (_, index) => operation(String(index), 1)).reduce<readonly OperationRow[]>(mergeOperation, [])
  expect([many.length, many[0]?.id]).toEqual([60, '1'])
})
