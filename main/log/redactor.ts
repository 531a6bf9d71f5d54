/** Masks secrets in texts that leave the process's hands: log lines, notifications, what a model or a page is shown. */
export interface Redactor {
  /** Learns a secret; it is masked from the next text on. */
  add(value: string): void
  redact(text: string): string
}

/** What known kinds of credentials begin with. After it come only letters, digits, "_" and "-". */
export const keyPrefixes = [
  'sk-', 'sk_live_', 'sk_test_', 'rk_live_', 'rk_test_', 'whsec_', 'gsk_', 'xai-', 'hf_', 'r8_', 'pplx-', 'AIza', 'ya29.', 'GOCSPX-',
  'ghp_', 'gho_', 'ghu_', 'ghs_', 'ghr_', 'github_pat_', 'glpat-', 'npm_', 'pypi-', 'AKIA', 'ASIA',
  'xoxb-', 'xoxp-', 'xoxa-', 'xoxs-', 'xoxr-', 'xapp-', 'eyJ',
] as const

const keyStart = `(?<!\\w)(?:${keyPrefixes.map(literal).join('|')})`

/** A credential-looking token. The dotted parts are those of a signed web token. */
export const keyPattern = new RegExp(`${keyStart}[\\w-]{16,}(?:\\.[\\w-]+)*`, 'g')

/** The end of a text in which such a token may go on. */
export const openKeyPattern = new RegExp(`${keyStart}[\\w.-]*$`)

/** Masking shorter values would destroy ordinary texts and still hide nothing. */
const MIN_SECRET_LENGTH = 4

export function createRedactor(): Redactor {
  const forms = new Set<string>()
  let pattern = keyPattern
  return {
    add(value) {
      if (value.length < MIN_SECRET_LENGTH || forms.has(value)) return
      forms.add(value).add(JSON.stringify(value).slice(1, -1))
      // The longest comes first, so that no secret hides the rest of one that begins with it.
      const known = [...forms].sort((a, b) => b.length - a.length).map(literal)
      pattern = new RegExp([...known, keyPattern.source].join('|'), 'g')
    },
    redact: (text) => text.replaceAll(pattern, '[REDACTED]'),
  }
}

function literal(text: string): string {
  return text.replaceAll(/[\\^$.*+?()[\]{}|]/g, String.raw`\$&`)
}
