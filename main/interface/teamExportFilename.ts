const FALLBACK = 'Vesk Bot'
const FORBIDDEN = /[<>:"/\\|?*\p{Cc}]/gu
const DEVICE = /^(?:con|prn|aux|nul|com[1-9]|lpt[1-9])(?:\.|$)/i

/** A file name that every system takes, for a team that may be called anything. */
export function teamExportFilename(name: string = FALLBACK): string {
  const clean = name.replaceAll(FORBIDDEN, '_').replace(/[. ]+$/, '').slice(0, 100).trim()
  const usable = clean === '' || DEVICE.test(clean) ? FALLBACK : clean
  return `${usable.replace(/\.veskbot$/i, '')}.veskbot`
}
