const KIB = 1024

/** An amount of storage, as short as it can be told. */
export function formatBytes(bytes: number): string {
  if (bytes <= 0) return '0 MB'
  if (bytes < KIB) return `${bytes} B`
  if (bytes < KIB ** 2) return `${(bytes / KIB).toFixed(1)} KB`
  return bytes < KIB ** 3 ? `${(bytes / KIB ** 2).toFixed(1)} MB` : `${(bytes / KIB ** 3).toFixed(2)} GB`
}
