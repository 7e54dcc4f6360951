/** Expressions run against a record: compiled with a folder's fields, evaluated with the caller's environment. */
import { environments } from 'core/brxl/extensions/environment'
import { extensions } from 'core/brxl/extensions/extensions'
import { type DoctypeArgs, type FieldDef, recordMembers } from 'core/utils/vyx-utility/records'
import { hasFunction } from 'expressions/compile/js/compiler'
import { lib } from 'expressions/compile/js/lib'
import { compareInRule, type ExprNode, isOfUser, leaveOutEmpty, parse } from 'expressions/parse'
import type { DoctypeLibrary } from 'expressions/run/doctype-library'
import { Expression } from 'expressions/run/expression'
import { outsideFunctions } from 'expressions/run/outside-calls'
import { evaluator, outsideNamespaces } from './evaluation'
import { type FieldsOf, nameFieldPaths } from './field-paths'
import { fillFilterText, fillTemplate } from './placeholders'
import type { ExprContext, ExpressionService, ExprParams } from './types'

export type * from './types'

const runtime = { ...lib, ...extensions }

export function createExpressionService(vyxDoctypes: DoctypeLibrary): ExpressionService {
  const environmentOf = environments(vyxDoctypes)
  return { transpile, evaluate, run, processBrixelTemplate, fillFilter }

  function transpile(context: ExprContext, args: DoctypeArgs) {
    const fieldsOf = fieldLists(context, args)
    return ({ expr, isRule, isSearch }: ExprParams) => {
      if (!expr?.trim()) return undefined
      const expression = new Expression(expr)
      if (context.doctypeId || isRule || isSearch) expression.ast = preparedTree({ expr, isRule, isSearch }, context.doctypeId, fieldsOf)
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
function preparedTree({ expr, isRule, isSearch }: ExprParams, doctypeId: string | undefined, fieldsOf: FieldsOf): ExprNode[] | undefined {
  try {
    const tree = parse(expr!)
    if (isRule || isSearch) compareInRule(tree, isOwnName(doctypeId ? fieldsOf(doctypeId) : []))
    if (isSearch) leaveOutEmpty(tree)
    if (doctypeId) nameFieldPaths(tree, doctypeId, fieldsOf)
    return tree
  } catch {
    return undefined
  }
}

/** Whether texts can call a function of this name. Some only work while the server saves. */
export function isFunction(name: string): boolean {
  return hasFunction(runtime, name) || outsideFunctions.some((each) => each === name)
}

/** Tells the names that a rule makes for itself from those that its records have. */
export function isOwnName(fields: FieldDef[]): (name: string) => boolean {
  return (name) => !isOfUser(name) && !recordMembers.includes(name) && !fields.some(({ id }) => id === name)
}
