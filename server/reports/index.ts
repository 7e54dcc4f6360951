/**
 * Saved reports: a page for the screen (`view-report.ts`), or all of it as a file (`export-report.ts`, `files.ts`). One
 * of a month is asked for another one by its `period`, and `last-period.ts` finds that with rows.
 *
 * `definition.ts` reads what was asked for, `part-reader.ts` reads one table of rows for its caller: with `columns.ts` the texts
 * become SQL, with `row-source.ts` the rows that they read. `report-rights.ts` decides what they may read. `sources/` has the
 * reports that are no list of records, `table.ts` the tables that stand in a folder.
 */
export { exportReport } from './export-report'
export { exportTable } from './export-table'
export { lastPeriod } from './last-period'
export { readTable } from './table'
export { viewReport } from './view-report'
