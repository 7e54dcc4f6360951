/** Where a filter looks for its value, as SQL over a folder's table. */
export interface Place {
  /** Adds a value to the query and gives its placeholder. */
  param(value: unknown): string
  /** One of the values stands there. A list stands for lists that hold its elements. */
  has(values: unknown[]): string
  /** The stored JSON value, which may be missing, passes the test. */
  is(test: (stored: string) => string): string
  /** A line of the list that stands there passes the test. */
  someLine(test: (line: string) => string): string
}

type Param = Place['param']

/** A value under `attributes`. Equality looks it up in the indexed document. */
export function attributePlace(param: Param, path: string[]): Place {
  // PostgreSQL refuses a value that no part of the query names.
  const stored = () => `(attributes #> ${param(path)}::text[])`
  return {
    param,
    has: (values) => `attributes @> any(${param(values.map((value) => JSON.stringify(nested(path, value))))}::text[]::jsonb[])`,
    is: (test) => test(stored()),
    someLine: (test) => `exists (select 1 from jsonb_array_elements(${asList(stored())}) as line where ${test('line')})`,
  }
}

/** A column of a record's list: one of its lines has the value. */
export function columnPlace(param: Param, listPath: string[], column: string): Place {
  const list = attributePlace(param, listPath)
  return {
    ...list,
    has: (values) => attributePlace(param, listPath).has(values.map((value) => [{ [column]: value }])),
    is: (test) => list.someLine((line) => test(`(${line} -> ${param(column)}::text)`)),
  }
}

const asList = (json: string) => `case jsonb_typeof(${json}) when 'array' then ${json} end`

function nested(path: string[], value: unknown): unknown {
  return path.reduceRight((inner, step) => ({ [step]: inner }), value)
}
