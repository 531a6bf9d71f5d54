export const IMAGE_MIMES = ['image/png', 'image/jpeg', 'image/webp', 'image/gif'] as const

export const MEDIA_MIMES = {
  mp4: 'video/mp4',
  webm: 'video/webm',
  mov: 'video/quicktime',
  m4v: 'video/mp4',
  m4a: 'audio/mp4',
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
} as const

const DOCUMENT_MIMES = {
  svg: 'image/svg+xml',
  pdf: 'application/pdf',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  pptx: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
} as const

/** Text files with a type of their own; every other one is plain text. */
const TEXT_MIMES = {
  md: 'text/markdown',
  csv: 'text/csv',
  tsv: 'text/tab-separated-values',
  json: 'application/json',
  yaml: 'application/yaml',
  yml: 'application/yaml',
  xml: 'application/xml',
  html: 'text/html',
  htm: 'text/html',
} as const

export const TEXT_EXTENSIONS: ReadonlySet<string> = new Set([
  'txt', 'md', 'markdown', 'csv', 'tsv', 'json', 'jsonl', 'yaml', 'yml', 'xml', 'html', 'htm', 'log',
  'js', 'jsx', 'mjs', 'cjs', 'ts', 'tsx', 'css', 'scss', 'less', 'py', 'rs', 'go', 'java', 'kt',
  'c', 'h', 'cc', 'cpp', 'hpp', 'cs', 'swift', 'rb', 'php', 'sh', 'bash', 'zsh', 'ps1', 'sql',
  'toml', 'ini', 'conf', 'cfg', 'vue', 'svelte', 'r', 'lua', 'dart', 'ex', 'exs', 'erl', 'hs',
])

export const FILE_MIMES = [
  ...Object.values(MEDIA_MIMES),
  'image/svg+xml',
  'text/plain',
  'text/markdown',
  'text/csv',
  'text/tab-separated-values',
  'application/json',
  'application/yaml',
  'application/xml',
  'text/html',
  'application/pdf',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  'application/vnd.openxmlformats-officedocument.presentationml.presentation',
] as const

export type FileMime = (typeof FILE_MIMES)[number]

/** The ending of a file's name; a name without a dot is its own. */
export const extensionOf = (fileName: string): string => fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase()

/** The type of an audio or video file by its name. */
export function mediaMime(fileName: string): FileMime | undefined {
  return fileName.includes('.') ? lookUp(MEDIA_MIMES, extensionOf(fileName)) : undefined
}

/** The type that a file attachment of this name has to declare; none when such files cannot be attached. */
export function fileMime(fileName: string): FileMime | undefined {
  const extension = extensionOf(fileName)
  const known = mediaMime(fileName) ?? lookUp(DOCUMENT_MIMES, extension)
  if (known) return known
  return TEXT_EXTENSIONS.has(extension) ? (lookUp(TEXT_MIMES, extension) ?? 'text/plain') : undefined
}

function lookUp<Mime>(table: Readonly<Record<string, Mime>>, extension: string): Mime | undefined {
  return Object.hasOwn(table, extension) ? table[extension] : undefined
}
