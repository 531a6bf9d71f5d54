import * as z from 'zod'

import { PublicProxyAddressSchema, type NetworkProxyConfig, type NetworkProxySet } from '#contract/app/network.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { createSerialQueue } from '#platform/base/serialQueue.ts'
import { StoredRecord } from '#store/settings/records.ts'

import type { Brain } from '../../brain.ts'
import { AgentError } from '../../engine/agentError.ts'

const ProxyRecordSchema = z.strictObject({
  enabled: z.boolean(),
  address: PublicProxyAddressSchema.nullable(),
  /** User name and password as an address has them before the host, encrypted by the secret store. */
  credentials: z.base64().nullable(),
})
type ProxyRecord = z.infer<typeof ProxyRecordSchema>

/** Never reached through a proxy. */
const OWN_COMPUTER = 'localhost,127.0.0.1,[::1]'

/** The proxy that all requests of this process go through. */
export class Network {
  readonly #brain: Brain
  readonly #record: StoredRecord<typeof ProxyRecordSchema>
  // One after the other, so that the last one stays however long the key ring takes for an earlier one.
  readonly #changes = createSerialQueue()
  readonly #uses = createSerialQueue()
  #applied = Promise.resolve()
  #takeOff = (): void => {}

  constructor(brain: Brain) {
    this.#brain = brain
    this.#record = new StoredRecord(brain.store, 'network:proxy', ProxyRecordSchema)
    this.#apply()
  }

  config(): NetworkProxyConfig {
    const { enabled, address, credentials } = this.#read()
    return { enabled, address, hasCredentials: credentials !== null }
  }

  /** Waits until requests take the way that was chosen. Without its credentials a proxy is not gone around. */
  async ready(): Promise<void> {
    try {
      await this.#applied
    } catch {
      // The key ring may have been closed only for a while.
      this.#apply()
      await this.#applied.catch(() => {
        throw new AgentError('proxy_credentials_unavailable')
      })
    }
  }

  set(choice: NetworkProxySet): Promise<NetworkProxyConfig> {
    return this.#changes(() => this.#change(choice))
  }

  async #change({ enabled, address: entered, clearCredentials }: NetworkProxySet): Promise<NetworkProxyConfig> {
    const old = this.#read()
    const { address, userInfo } = entered ? split(entered) : { address: entered === null ? null : old.address, userInfo: undefined }
    if (enabled && !address) throw new RpcError(RpcErrorCodes.invalidParams, 'proxy_address_required')
    const kept = clearCredentials || address !== old.address ? null : old.credentials
    const credentials = userInfo ? Buffer.from(await this.#brain.host.secrets.encrypt(userInfo)).toString('base64') : kept
    this.#record.set({ enabled, address, credentials })
    this.#apply()
    const config = this.config()
    this.#brain.emit('network.changed', config)
    return config
  }

  #read(): ProxyRecord {
    return this.#record.get() ?? { enabled: false, address: null, credentials: null }
  }

  #apply(): void {
    this.#applied = this.#uses(() => this.#useProxy(this.#read()))
    // Whoever sends a request waits for it and meets the failure.
    this.#applied.catch(() => {})
  }

  async #useProxy({ enabled, address, credentials }: ProxyRecord): Promise<void> {
    let proxy = enabled ? address : null
    if (proxy && credentials) {
      const userInfo = await this.#brain.host.secrets.decrypt(Buffer.from(credentials, 'base64'))
      this.#brain.redactor.add(userInfo)
      proxy = proxy.replace('//', `//${userInfo}@`)
    }
    this.#takeOff()
    this.#takeOff = proxy ? takeProxy(proxy) : () => {}
    // Whoever looks for updates fails without it, and tells so.
    this.#brain.host.updateProxy(proxy).catch(() => {})
  }
}

/** An import of "node:http" would load all that Node.js has for the web, at every start. */
const takeProxy = (proxy: string): (() => void) =>
  process
    .getBuiltinModule('node:http')
    .setGlobalProxyFromEnv({ http_proxy: proxy, https_proxy: proxy, no_proxy: OWN_COMPUTER })

/** Takes the credentials out of an address, still encoded as it has them. */
function split(entered: string): { address: string; userInfo: string | undefined } {
  const url = new URL(entered)
  const userInfo = [url.username, url.password].filter(Boolean).join(':')
  url.username = ''
  url.password = ''
  return { address: url.href, userInfo: userInfo || undefined }
}
