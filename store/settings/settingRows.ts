import type { Database } from '../base/database.ts'

/** The text stored under a key. Keys of other than application settings begin with a prefix and a colon. */
export function readSetting(database: Database, key: string): string | undefined {
  return database.get<{ value: string }>('SELECT value FROM settings WHERE key = ?', key)?.value
}

export function writeSetting(database: Database, key: string, value: string): void {
  database.run('INSERT INTO settings VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value', key, value)
}

/** Keeps a value that is already there; the result tells whether this one was stored. */
export function writeSettingOnce(database: Database, key: string, value: string): boolean {
  return database.run('INSERT INTO settings VALUES (?, ?) ON CONFLICT DO NOTHING', key, value) > 0
}

export function removeSetting(database: Database, key: string): boolean {
  return database.run('DELETE FROM settings WHERE key = ?', key) > 0
}

/** The prefix ends with a colon, and a semicolon is the next character: so the key's index finds the range. */
export function removeSettingsBelow(database: Database, prefix: string): void {
  database.run("DELETE FROM settings WHERE key >= ? AND key < ?", prefix, `${prefix.slice(0, -1)};`)
}
