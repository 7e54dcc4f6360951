/** Conditions: brixel texts as SQL over stored records. */
export { type Aliases, createSqlCompiler, type ScopeParams, type SqlExpr } from './compiler'
export type { AliasDef, FieldRead } from './identifiers'
export { searchedOnce } from './joins'
