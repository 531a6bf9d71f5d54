/** One entry of the login's key ring. */
export interface KeyRing {
  read(): Promise<string | null>
  write(value: string): Promise<void>
}

export function systemKeyRing(service: string, account: string): KeyRing {
  const entry = async () => {
    const { AsyncEntry } = await import('@napi-rs/keyring')
    // Without a secret service, entries would go to the kernel's ring, which forgets them at every restart.
    return new AsyncEntry(service, account, { linux: { store: 'secret-service' } })
  }
  return {
    read: async () => (await entry()).getPassword(),
    write: async (value) => (await entry()).setPassword(value),
  }
}
