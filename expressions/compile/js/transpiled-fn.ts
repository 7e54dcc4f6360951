/** The functions and namespaces that texts can call, by name. */
export type RuntimeTable = Record<string, unknown>

/** A compiled text: gives its value for a record. Throws when the evaluation fails. */
export interface TranspiledFn {
  (scope: Record<string, unknown>, lib: RuntimeTable): unknown
  /** Of a text that ends in a map: what the list it gives would hold at that position, without the work for the others. */
  elementAt?(scope: Record<string, unknown>, lib: RuntimeTable, position: number): unknown
}
