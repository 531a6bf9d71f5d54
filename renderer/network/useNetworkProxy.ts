/*
 * Holds what the person types for the proxy until it is stored, and sends saves and tests to the
 * peer. The stored config comes from the settings and isn't written here: after a save the typed
 * text is dropped, and the field falls back to the config or, without an address there, to the
 * system's proxy. Saves run one after another on a promise queue, and a test waits for that queue.
 * An undefined `typed` means an untouched field, an empty one a field that was cleared.
 */
import { useEffect, useRef, useState } from 'react'

import { type NetworkProxyConfig, type NetworkProxySet, type NetworkProxyTest, ProxyAddressSchema } from '#contract/app/network.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { useSettings } from '../base/settings.ts'
import { failureCode, failureReasonKey } from '../common/failureText.ts'

const SAVE_MS = 30_000
const TEST_MS = 25_000

export interface ProxyState {
  /** As it is stored; nothing until it was read. */
  config: NetworkProxyConfig | undefined
  /** What the field shows: what was typed, what is stored, or what the system uses. */
  address: string
  isSuggested: boolean
  ready: boolean
  busy: 'saving' | 'testing' | undefined
  error: TextKey | undefined
  result: NetworkProxyTest | undefined
  type: (text: string) => void
  /** Saves what was typed, if anything. */
  commit: () => Promise<void>
  change: (change: Pick<NetworkProxySet, 'clearCredentials'> & { enabled?: boolean }) => Promise<void>
  test: () => Promise<void>
}

export function useNetworkProxy(): ProxyState {
  const { peer } = useRpc()
  const { network: config } = useSettings()
  const suggested = useSystemProxy()
  const [typed, setTyped] = useState<string>()
  const [busy, setBusy] = useState<ProxyState['busy']>()
  const [error, setError] = useState<TextKey>()
  const [tested, setTested] = useState<{ config: NetworkProxyConfig | undefined; result: NetworkProxyTest }>()
  /** A press on the switch right after typing waits until what was typed is saved. */
  const queue = useRef(Promise.resolve())
  const offered = config?.address ? undefined : suggested

  const save = async (enabled: boolean, clearCredentials: boolean, text: string | undefined): Promise<void> => {
    const problem = text === undefined ? undefined : faultOf(text, enabled)
    setError(problem)
    setTested(undefined)
    if (problem) return
    setBusy('saving')
    try {
      // Undefined text leaves the address out of the request, an empty one sends null, and other
      // text is sent as it is.
      const address = text === undefined ? {} : { address: text || null }
      await requirePeer(peer).call('network.setConfig', { enabled, clearCredentials, ...address }, { timeoutMs: SAVE_MS })
      // Whoever typed on while the save ran keeps the newer text; only text equal to what was
      // saved is dropped.
      setTyped((now) => (now?.trim() === text ? undefined : now))
    } catch (failure) {
      setError(failureReasonKey(failureCode(failure)) ?? 'setup.failed')
      // A password doesn't stay on the screen.
      if (text?.includes('@')) setTyped(undefined)
    } finally {
      setBusy(undefined)
    }
  }
  const change: ProxyState['change'] = ({ enabled = config?.enabled ?? false, clearCredentials = false }) => {
    // Typed text wins. Else a stored address is left alone, and without one the system's address
    // goes along, so turning the switch on with an untouched field stores what the field shows.
    const text = typed?.trim() ?? (config?.address ? undefined : (offered ?? ''))
    // `save` catches a failed call itself, so the queue goes on after it.
    return (queue.current = queue.current.then(() => save(enabled, clearCredentials, text)))
  }
  const test = async (): Promise<void> => {
    // A click on the test button takes the focus from the field, which may queue a save; the test
    // has to come after it.
    await queue.current
    setError(undefined)
    setTested(undefined)
    setBusy('testing')
    try {
      const result = await requirePeer(peer).call('network.test', undefined, { timeoutMs: TEST_MS })
      // Stored with the config of the render that started the test, since the result is hidden
      // once `config` is another object.
      setTested({ config, result })
    } catch {
      setError('setup.failed')
    } finally {
      setBusy(undefined)
    }
  }
  return {
    config,
    address: typed ?? config?.address ?? offered ?? '',
    isSuggested: offered !== undefined && (typed ?? offered).trim() === offered,
    ready: peer !== undefined && config !== undefined,
    busy,
    error,
    // What was tested is no longer what is set.
    result: tested?.config === config ? tested?.result : undefined,
    type: (text) => {
      setTyped(text)
      setError(undefined)
    },
    commit: async () => {
      if (typed === undefined) return
      // Text that matches what the untouched field would show, such as an edit taken back, is
      // dropped without a save.
      if (typed.trim() === (config?.address ?? offered ?? '')) setTyped(undefined)
      else await change({})
    },
    change,
    test,
  }
}

function faultOf(text: string, enabled: boolean): TextKey | undefined {
  if (/^socks/i.test(text)) return 'network.socks'
  // Empty text passes while the proxy is off, so an address can be removed then; other text has to
  // fit the schema either way.
  return (text || enabled) && !ProxyAddressSchema.safeParse(text).success ? 'network.invalid' : undefined
}

/** The proxy that the system uses for secure websites. */
function useSystemProxy(): string | undefined {
  const [address, setAddress] = useState<string>()
  useEffect(() => {
    let current = true
    window.veskbot?.systemProxy?.().then((found) => current && found && setAddress(found), () => {})
    return () => {
      current = false
    }
  }, [])
  return address
}
