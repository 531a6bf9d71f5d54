/** A badge has room for two digits. */
export const formatCount = (count: number): string => (count > 99 ? '99+' : String(count))
