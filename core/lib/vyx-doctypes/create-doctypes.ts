import { expressionsOf } from 'core/brxl/components/per-library'
import { folderRowOf, readSettings, templateIdOf } from 'core/brxl/components/settings'
import { doctypes } from 'core/brxl/doctypes/doctypes'
import { templates } from 'core/brxl/templates/templates'
import { createSqlCompiler } from 'expressions/compile/sql'
import { evaluateFields, transpileFields, transpileTxns } from './field-expressions'
import { isReferencePathValid, referencesOf } from './references'
import type {
  Deployment,
  DoctypeArgs,
  DoctypeFactory,
  DoctypeModule,
  Query,
  QueryData,
  QueryFn,
  QueryInputs,
  QueryTable,
  VyxDoctypes,
} from './types'

/**
 * Makes the doctype library.
 *
 *     const ask = createDoctypes({ homeBusinessId: 1 }).queryDoctype({ businessId: 42, env, bsettings })
 *     ask('visits', [{ permittedTxns: 1 }], [[{ row }]])
 */
export function createDoctypes(deployment: Deployment = {}): VyxDoctypes {
  // Kinds keep the library and call its members later, so it is handed out empty and filled below.
  const library = {} as VyxDoctypes
  const kinds = [templates, doctypes].map((registry) => makeModules(registry, library, deployment))
  const parseToSql = createSqlCompiler(library)

  const queriesOf = (args: DoctypeArgs, doctypeId: string): QueryTable[] => {
    const kindId = templateIdOf(args, doctypeId)
    return kinds.map((modules) => modules.get(kindId)?.queries).filter((queries) => queries !== undefined)
  }

  return Object.assign(library, {
    getBsettings: (args) => (application, type, businessId) => readSettings(args, application, type, businessId),
    getDocTemplateId: (args) => (id) =>
      (Array.isArray(id) ? id.map((each) => templateIdOf(args, each)) : templateIdOf(args, id as string)) as never,
    getCallbacks: () => () => ({}),
    getDoctype: (args) => (id) => ({ id, rules: [], queries: queriesOf(args, id)[0] ?? {} }),
    queryDoctype: (args) => (id, query, data) => ask(args, queriesOf(args, id), id, query, data),
    recalcDoctype: (args) => (doctype, query, data) => ask(args, [doctype.queries], doctype.id, query, data),
    getReferencePaths: (args) => (id) => folderRowOf(args, id)?.referencePaths,
    getReferencedByPaths: (args) => (id) => folderRowOf(args, id)?.referencedBy,
    isReferencePathValid: (args) => (id, path) => isReferencePathValid(library, args, id, path),
    getReferences: () => (record, paths) => referencesOf(expressionsOf(library), record, paths),
    parseExprToSql: (args) => (text, scope) => parseToSql(text.trim(), scope, args),
    transpileFields: (args) => (id, fields, currentPath) => transpileFields(expressionsOf(library), args, id, fields, currentPath),
    transpileTxns: (args) => (id, fields, txns) => transpileTxns(expressionsOf(library), args, id, fields, txns),
    evaluateFields: (args) => (_id, fields, inputs, currentPath) =>
      evaluateFields(expressionsOf(library), args, fields, inputs, currentPath),
  } satisfies VyxDoctypes)
}

function makeModules(registry: Record<string, DoctypeFactory>, library: VyxDoctypes, deployment: Deployment): Map<string, DoctypeModule> {
  return new Map(Object.entries(registry).map(([id, make]) => [id, make(library, deployment)]))
}

/** Calls the query that the first key of `query` names, in the first table that has it. */
function ask(args: DoctypeArgs, tables: QueryTable[], doctypeId: string, query: Query, data?: QueryData | null) {
  const name = Object.keys(query[0] ?? {})[0]
  const queryFn: QueryFn | undefined = tables.find((table) => Object.hasOwn(table, name))?.[name]
  // The answer's type is what the caller expects of that query.
  return (queryFn ? queryFn(args)(queryInputs(doctypeId, data)) : null) as never
}

/** What a later row brings replaces what an earlier one has brought. */
function queryInputs(doctypeId: string, data?: QueryData | null): QueryInputs {
  const inputs: Record<string, unknown> = {}
  for (const row of data ?? []) Object.assign(inputs, Array.isArray(row) ? row[0] : row)
  inputs.doctypeId = doctypeId
  return inputs as QueryInputs
}
