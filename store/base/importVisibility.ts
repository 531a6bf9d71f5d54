/**
 * The condition that a row doesn't belong to an import which is unfinished or being removed; `column` names the import.
 */
export const visibleImportedRows = (column: string): string =>
  `(${column} IS NULL OR EXISTS (SELECT 1 FROM import_jobs
    WHERE import_jobs.id = ${column} AND import_jobs.state = 'completed' AND import_jobs.cleanup_phase IS NULL))`

export const visibleImport = visibleImportedRows('import_id')
