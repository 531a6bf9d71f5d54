/*
 * Offers the generated steps as one read-only list of migrations.
 */
import type { Migration } from './migration.ts'
import { steps } from './steps.generated.ts'

export const migrations: readonly Migration[] = steps
