/** One connection that nobody else uses while a transaction runs on it. */
export interface Session {
  query<Row>(sql: string, values?: unknown[]): Promise<Row[]>
  /** Several statements in one text, without values. */
  script(sql: string): Promise<void>
}

/** What `Db` needs of a database. Both engines return bigint and numeric as numbers and timestamptz as `Date`. */
export interface Engine {
  query<Row>(sql: string, values: unknown[]): Promise<Row[]>
  /** Commits when `work` succeeds, undoes everything when it fails. */
  transaction<Result>(work: (session: Session) => Promise<Result>): Promise<Result>
  close(): Promise<void>
}

/** Tells whoever runs the server what a script warns of. */
export function logWarning({ severity, message }: { severity?: string; message?: string }) {
  if (severity === 'WARNING') console.warn(message)
}

const typeIds = { bigint: 20, numeric: 1700 }

/** How both engines read the types that JavaScript would otherwise get as text. */
export const numberParsers = { [typeIds.bigint]: Number, [typeIds.numeric]: Number }
