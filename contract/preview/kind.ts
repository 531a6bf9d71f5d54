/*
 * Picks the viewer for a file from its name alone, not its content. Audio and video are settled
 * first, through mediaMime; the other kinds come from the extension table, and a name found in
 * neither gets undefined.
 */
import { extensionOf, mediaMime } from '../attachments/fileTypes.ts'

export const PREVIEW_KINDS = ['video', 'audio', 'docx', 'xlsx', 'pptx', 'pdf', 'svg', 'markdown', 'image', 'code'] as const
export type PreviewKind = (typeof PREVIEW_KINDS)[number]

const extensions: Partial<Record<PreviewKind, readonly string[]>> = {
  docx: ['docx'],
  xlsx: ['xlsx'],
  pptx: ['pptx'],
  pdf: ['pdf'],
  svg: ['svg'],
  markdown: ['md', 'markdown', 'mdown'],
  image: ['png', 'jpg', 'jpeg', 'gif', 'webp'],
  code: [
    'txt', 'log', 'csv', 'tsv', 'json', 'jsonl', 'yaml', 'yml', 'toml', 'xml', 'html', 'htm', 'css', 'scss', 'js', 'jsx', 'ts', 'tsx', 'mjs',
    'cjs', 'py', 'rs', 'go', 'java', 'c', 'h', 'cpp', 'hpp', 'sh', 'bash', 'zsh', 'sql', 'ini', 'conf', 'rb', 'php', 'vue', 'svelte',
  ],
}

/** What shows a file of this name; nothing for one that the program can't show. */
export function previewKind(fileName: string): PreviewKind | undefined {
  // Goes first because video and audio have no row in the table; a media type that doesn't start
  // with "video/" counts as audio.
  const media = mediaMime(fileName)
  if (media) return media.startsWith('video/') ? 'video' : 'audio'
  const extension = extensionOf(fileName)
  // The table is in lower case and includes compares exactly, so "Letter.Docx" matches only if
  // extensionOf returns "docx".
  return PREVIEW_KINDS.find((kind) => extensions[kind]?.includes(extension))
}

const OFFICE_FORMATS = ['docx', 'xlsx', 'pptx'] as const satisfies readonly PreviewKind[]
export type OfficeFormat = (typeof OFFICE_FORMATS)[number]

export const isOfficeFormat = (kind: PreviewKind): kind is OfficeFormat => OFFICE_FORMATS.some((format) => format === kind)
