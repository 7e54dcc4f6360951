import { expressionsOf } from 'core/brxl/components/per-library'
import { type AliasTable, reportAliases } from 'core/brxl/components/reports/report-aliases'
import { getProjectionFields } from 'core/brxl/components/resources/projection-fields'
import { closedBySteps, fieldsOfActions } from 'core/brxl/components/txns/txn-plan'
import {
  argsOfRules,
  type BoundDoctypes,
  bindDoctypes,
  type CompiledFolder,
  compiledFolder,
  createDoctypes,
  type Deployment,
  type DoctypeArgs,
  expressionProblem,
  type FieldDef,
} from 'core/lib/vyx-doctypes'
import type { ExprContext, ExpressionService } from 'core/utils/vyx-expression/types'

/** The library and its expressions, all answering for one business. */
export type BusinessDoctypes = BoundDoctypes &
  BoundExpressions & {
    /** Asks a query of a folder: `ask<FieldDef[]>('visits', 'fields', { selTxn: 'edit' })`. Null when the folder does not know it. */
    ask<Answer>(doctypeId: string, query: string, inputs?: Record<string, unknown>): Answer | null
    /** The compiled texts of a folder for `evaluateFields`. */
    compiledFolder(doctypeId: string, selTxn?: string): CompiledFolder
    /** What is wrong with a rule that somebody writes for these folders, or null. */
    expressionProblem: ReturnType<typeof expressionProblem>
    /** What the form of a record keeps closed, because only steps change it. */
    closedBySteps: ReturnType<typeof closedBySteps>
    /** The fields to which the actions of a folder's transactions give a value. */
    fieldsOfActions: ReturnType<typeof fieldsOfActions>
    /** The clock of the business. */
    timezone?: string
    /** The form in which a folder's table gets its columns, groups and totals. */
    projectionFields(fields: FieldDef[]): FieldDef[]
    /** Whose fields a report over a folder can show. */
    reportAliases(doctypeId: string): AliasTable
  }

/** `run({ row, doctypeId })({ expr })`: the business context is there already. */
type BoundExpressions = {
  [Operation in keyof ExpressionService]: (context: ExprContext) => ReturnType<ExpressionService[Operation]>
}

/** One library serves all businesses. The core is large, so only what may wait for it imports this file. */
export function createBusinessDoctypes(deployment?: Deployment): (args: DoctypeArgs) => BusinessDoctypes {
  const library = createDoctypes(deployment)
  const expressions = Object.entries(expressionsOf(library))

  return (args) => {
    const bound = bindDoctypes(library, args)
    return {
      ...bound,
      evaluateFields: library.evaluateFields(argsOfRules(args)),
      ...(Object.fromEntries(
        expressions.map(([name, operation]) => [name, (context: ExprContext) => operation(context, args)]),
      ) as BoundExpressions),
      ask<Answer>(doctypeId: string, query: string, inputs: Record<string, unknown> = {}) {
        const data = Object.entries(inputs).map(([name, value]) => [{ [name]: value }])
        return bound.queryDoctype<Answer>(doctypeId, [{ [query]: 1 }], data)
      },
      compiledFolder: compiledFolder(library, args),
      expressionProblem: expressionProblem(library, args),
      closedBySteps: closedBySteps(library, args),
      fieldsOfActions: fieldsOfActions(library, args),
      timezone: args.env?.timezone,
      projectionFields: (fields) => getProjectionFields(library)(args)({ fields } as never),
      reportAliases: (doctypeId) => reportAliases(library, args, doctypeId),
    }
  }
}
