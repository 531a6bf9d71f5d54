/** Encrypts through the system's secure storage, which only the owner process reaches. */
export interface SecretCipher {
  encrypt(plain: string): Promise<string>
  decrypt(cipher: string): Promise<string>
}

/** Secrets by scope and name; the database holds only their cipher texts. */
export interface SecretStore {
  get(scope: string, name: string): Promise<string | undefined>
  set(scope: string, name: string, plain: string): Promise<void>
  remove(scope: string, name: string): boolean
  names(scope: string): string[]
}

/** The value that callers receive: imported connector values are kept in a wrapping of their own. */
export type DecodedValue = (scope: string, name: string, plain: string) => string
