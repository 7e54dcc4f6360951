/** Expressions run against a record: compiled with a folder's fields, evaluated with the caller's environment. */
import { extensions } from 'core/brxl/extensions/extensions'
import type { DoctypeArgs, FieldDef } from 'core/utils/vyx-utility/records'
import { lib } from 'expressions/compile/js/lib'
import type { ExprNode } from 'expressions/parse'
import type { DoctypeLibrary } from 'expressions/run/doctype-library'
import { Expression } from 'expressions/run/expression'
import { environments, evaluator, outsideNamespaces } from './evaluation'
import { type FieldsOf, nameFieldPaths } from './field-paths'
import { fillFilterText, fillTemplate } from './placeholders'
import type { ExprContext, ExpressionService, ExprParams } from './types'

export type * from './types'

export function createExpressionService(vyxDoctypes: DoctypeLibrary): ExpressionService {
  const runtime = { ...lib, ...extensions }
  const environmentOf = environments(vyxDoctypes)
  return { transpile, evaluate, run, processBrixelTemplate, fillFilter }

  function transpile(context: ExprContext, args: DoctypeArgs) {
    const fieldsOf = fieldLists(context, args)
    return ({ expr }: ExprParams) => {
      if (!expr?.trim()) return undefined
      const expression = new Expression(expr)
      if (context.doctypeId) expression.ast = withFieldPaths(expr, context.doctypeId, fieldsOf)
      try {
        return expression.compile()
      } catch (failure) {
        throw new Error(`compile error : ${failure}`)
      }
    }
  }

  function evaluate({ row, answer }: ExprContext, args: DoctypeArgs) {
    if (!row) return () => undefined
    return evaluator(row, environmentOf(args), answer ? { ...runtime, ...outsideNamespaces(answer) } : runtime, args.budget)
  }

  function run(context: ExprContext, args: DoctypeArgs) {
    const compile = transpile(context, args)
    const evaluateFn = evaluate(context, args)
    return (params: ExprParams) => {
      const transpiledFn = compile(params)
      if (!transpiledFn) return undefined
      params.transpiledFn = transpiledFn
      return evaluateFn(params)
    }
  }

  function processBrixelTemplate(context: ExprContext, args: DoctypeArgs) {
    const evaluateText = run(context, args)
    return (template: string) => fillTemplate(template, (expr) => evaluateText({ expr }))
  }

  function fillFilter(context: ExprContext, args: DoctypeArgs) {
    const evaluateText = run(context, args)
    return (filter: string) => fillFilterText(filter, (expr) => evaluateText({ expr }))
  }

  /** The fields of a folder, each folder asked for once. */
  function fieldLists({ doctypeId, fields, fullyCached }: ExprContext, args: DoctypeArgs): FieldsOf {
    const known = (fullyCached && fields ? fields : {}) as Record<string, FieldDef[]>
    if (doctypeId && Array.isArray(fields)) known[doctypeId] = fields
    return (id) => {
      if (!Object.hasOwn(known, id)) known[id] = askFields(id, args)
      return known[id]!
    }
  }

  function askFields(doctypeId: string, args: DoctypeArgs): FieldDef[] {
    return (vyxDoctypes.queryDoctype(args)(doctypeId, [{ fields: '$fields' }], [[{ selTxn: 'brixel' }]]) as FieldDef[] | null) ?? []
  }
}

/** Nothing where the text can't be read; compiling it then says why. */
function withFieldPaths(expr: string, doctypeId: string, fieldsOf: FieldsOf): ExprNode[] | undefined {
  try {
    const expression = new Expression(expr)
    expression.parse()
    nameFieldPaths(expression.ast!, doctypeId, fieldsOf)
    return expression.ast
  } catch {
    return undefined
  }
}
