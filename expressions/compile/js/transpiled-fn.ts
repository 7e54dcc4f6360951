/** The functions and namespaces that texts can call, by name. */
export type RuntimeTable = Record<string, unknown>

/** A compiled text: gives its value for a record. Throws when the evaluation fails. */
export type TranspiledFn = (scope: Record<string, unknown>, lib: RuntimeTable) => unknown
