const two = (value: number): string => String(Math.trunc(value)).padStart(2, '0')

/** The same moment as this computer's clock tells it: pages read day and time from the text, and a Bot may write another zone's. */
export function localDue(dueAt: string | null): string | null {
  if (dueAt === null || dueAt.length <= 10) return dueAt
  const time = new Date(dueAt)
  const offset = -time.getTimezoneOffset()
  const day = `${String(time.getFullYear()).padStart(4, '0')}-${two(time.getMonth() + 1)}-${two(time.getDate())}`
  const clock = `${two(time.getHours())}:${two(time.getMinutes())}:${two(time.getSeconds())}`
  return `${day}T${clock}${offset < 0 ? '-' : '+'}${two(Math.abs(offset) / 60)}:${two(Math.abs(offset) % 60)}`
}
