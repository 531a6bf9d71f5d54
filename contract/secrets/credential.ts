/** What known kinds of credentials begin with. After it come only letters, digits, "_" and "-". */
export const keyPrefixes = [
  'sk-', 'sk_live_', 'sk_test_', 'rk_live_', 'rk_test_', 'whsec_', 'gsk_', 'xai-', 'hf_', 'r8_', 'pplx-', 'AIza', 'ya29.', 'GOCSPX-',
  'ghp_', 'gho_', 'ghu_', 'ghs_', 'ghr_', 'github_pat_', 'glpat-', 'npm_', 'pypi-', 'AKIA', 'ASIA',
  'xoxb-', 'xoxp-', 'xoxa-', 'xoxs-', 'xoxr-', 'xapp-', 'eyJ',
] as const

const key = new RegExp(`(?<!\\w)(?:${keyPrefixes.map((prefix) => prefix.replace('.', '\\.')).join('|')})(?=[\\w-]*\\d)[\\w-]{16,}`)
const privateKey = /-----BEGIN (?:[A-Z]+ )*PRIVATE KEY-----/

/** Whether a text holds something that lets its holder in. It also looks at files, so a word that only speaks of keys must not match. */
export const looksLikeCredentialValue = (text: string): boolean => key.test(text) || privateKey.test(text)

/** The last word tells: "API_TOKEN" names one, "MAX_TOKENS" and "TOKEN_LIMIT" don't. */
const credentialName =
  /(?:^|_)(?:TOKEN|SECRET|PASSWORD|PASSWD|PASSPHRASE|CREDENTIALS?|AUTHORIZATION|COOKIE|PAT|JWT|APIKEY|(?:API|ACCESS|SECRET|PRIVATE|AUTH|SERVICE|ENCRYPTION|SIGNING|ACCOUNT|LICENSE)_KEY)(?:_(?:ID|VALUE|\d+))?$/

export function looksLikeCredentialName(name: string): boolean {
  const words = name.replaceAll(/([a-z\d])([A-Z])/g, '$1_$2').replaceAll(/[^A-Za-z\d]+/g, '_').toUpperCase()
  return credentialName.test(words) || words === 'KEY' || /^X_.*_KEY$/.test(words)
}

/** Whether a setting with this name and value has to be kept as a secret. */
export const looksLikeCredential = (name: string, value: unknown): boolean =>
  looksLikeCredentialName(name) || (typeof value === 'string' && looksLikeCredentialValue(value))
