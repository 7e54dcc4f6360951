import type { Services } from 'app/services'
import type { FieldDef, TxnDef } from 'core/lib/vyx-doctypes'
import { vyxExpressionUtils } from 'core/utils/vyx-expression-utils'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { StoredFieldType } from 'core/utils/vyx-utility/records'
import { Expression } from 'expressions/run/expression'

/** Suggests the words of an expression, one after another: a field, an operator, a value, and what may follow. */
interface BrixelBuilder {
  /** With it an editor checks a typed text. */
  brixel: typeof Expression
  getFieldsList(doctypeId: string, domain?: string, options?: LinkOptions): FieldDef[]
  getOperatorsList(field: FieldDef, domain?: string): BuilderOperator[]
  /** Never rejects: without an answer there is nothing to choose. */
  getValuesList(operator: Pick<BuilderOperator, 'target'>, field: FieldDef): Promise<BuilderChoices>
  getHelpersList(): Option[]
  /** The groups that there are. */
  groupNames(): string[]
  /** The text of an expression that was stored as a tree. */
  prettyPrint(tree: StoredExprTree): string
}

/** The transaction that a link control opens. */
export interface LinkOptions {
  targetDoctypeId?: string
  txnId?: string
}

export interface BuilderOperator {
  id: string
  label: string
  /** What stands behind the operator. */
  target: 'values' | 'fields' | 'userInput' | 'nextVal'
}

interface BuilderChoices {
  data: Record<string, unknown>[]
  textField: string
  valueField: string
}

export interface StoredExprTree {
  data?: string | null
  left?: StoredExprTree | null
  right?: StoredExprTree | null
  /** Absent at the root. */
  parent?: unknown
  /** "lop" for a logical operator. */
  type?: string
}

interface Option {
  id: string
  label: string
}

const comparisons = [
  ['==', 'equals to'],
  ['!=', 'not equals to'],
  ['>=', 'greater than or equals to'],
  ['>', 'greater than'],
  ['<=', 'lesser than or equals to'],
  ['<', 'lesser than'],
  ['contains', 'contains'],
  ['containedIn', 'contained in'],
  ['=', 'equal to'],
] as const

const calculations = [
  ['+', 'plus'],
  ['-', 'minus'],
  ['*', 'times'],
  ['/', 'divided by'],
] as const

const operators: BuilderOperator[] = [
  ...calculations.map(([id, label]): BuilderOperator => ({ id, label, target: 'fields' })),
  ...comparisons.flatMap(([id, label]): BuilderOperator[] => [
    { id, label: `${label} (value)`, target: 'values' },
    { id, label: `${label} (field)`, target: 'fields' },
  ]),
  { id: '=', label: 'equal to (user input)', target: 'userInput' },
  { id: '=', label: 'equal to (next value)', target: 'nextVal' },
]

const ofNumbers = comparisons.map(([id]) => id).filter((id) => id !== '=' && id !== 'contains')
const ofWords = ['==', '!=', 'contains', 'containedIn']

/** What a condition can ask about a field. Without an operator the field is not offered. */
const conditions: Record<StoredFieldType, string[]> = {
  number: ofNumbers,
  text: ofWords,
  textarea: ofWords,
  tel: ofWords,
  select: ofWords,
  docpicker: ofWords,
  switch: ['==', '!='],
  date: [],
  range: [],
  password: [],
  'map-marker': [],
  mapRoute: [],
  categories: [],
  location: [],
  media: [],
  recordset: [],
  link: [],
}
/** What can be asked about can be assigned as well. */
const assignments = Object.fromEntries(Object.entries(conditions).map(([type, ids]) => [type, ids.length > 0 ? ['='] : []]))

interface Domain {
  /** By type of field. */
  operators: Record<string, string[]>
  /** Targets of "=" that make no sense there. */
  without?: BuilderOperator['target']
  /** Also fields that no operator takes can be used as they are. */
  offersAll?: boolean
  /** Conditions may ask about the user. */
  asksAboutUser?: boolean
}

const condition: Domain = { operators: conditions, asksAboutUser: true }
const linkInput: Domain = { operators: assignments, without: 'userInput' }

const calculation: Domain = {
  operators: { number: calculations.map(([id]) => id), text: ['+'], textarea: ['+'], tel: ['+'] },
  offersAll: true,
}

/** By what an expression is for. Elsewhere every field is offered and no operator. */
const domains: Record<string, Domain> = {
  txnPermissions: condition,
  txnConditions: condition,
  txnNotifications: condition,
  filter: condition,
  value: calculation,
  txnActions: { operators: assignments, without: 'fields' },
  txnUserInputs: linkInput,
  txnUserInputFilters: linkInput,
}

const userFields: FieldDef[] = [
  { id: 'envAddressbookId', label: "User's Addressbook Id", type: 'docpicker', doctype: 'addressbook' },
  { id: 'envGroups', label: "User's Group List", type: 'docpicker', doctype: 'groups' },
]

/** There is one of each, so nothing can be contained in it. */
const single = ['envAddressbookId', 'createdBy']

const helpers = ['and', 'or', 'not (', '(', ')', ';'].map((text) => ({ id: text, label: text }))
const setByServer = ['id', 'createdBy']

/** `fetchOptions` gives the rows that a select or a picker offers. */
export function createBrixelBuilder(
  { vyxDoctypeService, vyxShell }: Pick<Services, 'vyxDoctypeService' | 'vyxShell'>,
  fetchOptions: (field: FieldDef) => Promise<Record<string, unknown>[]>,
): BrixelBuilder {
  return {
    brixel: Expression,
    groupNames,
    getFieldsList(doctypeId, domainId = '', options = {}) {
      const domain = domainOf(domainId)
      const offered = fieldsOf(doctypeId)
        .filter(({ type }) => !domain || domain.offersAll || operatorIds(domain, type).length > 0)
        .sort(byLabel)
      if (domain?.asksAboutUser) return [...userFields, ...offered]
      if (domainId === 'txnActions') return offered.filter(isSetByHand)
      return domain === linkInput ? offered.filter(acceptedBy(options)) : offered
    },
    getOperatorsList({ id = '', type = '', isAutoIncrement, displayOrder }, domainId = '') {
      const domain = domainOf(domainId)
      const ids = (domain ? operatorIds(domain, type) : []).filter((each) => each !== 'contains' || !single.includes(id))
      const isNumbered = type === 'number' && isAutoIncrement === true
      /** The page that asks the user knows the folder's own fields only. */
      const isAskedFor = (displayOrder ?? 1) > 0
      const isOffered = ({ target }: BuilderOperator) =>
        target !== domain!.without && (target !== 'nextVal' || isNumbered) && (target !== 'userInput' || isAskedFor)
      return operators.filter((operator) => ids.includes(operator.id) && (operator.id !== '=' || isOffered(operator)))
    },
    getValuesList: (operator, field) => choicesFor(operator, vyxUtility.clone(field)).catch(() => choices()),
    getHelpersList: () => helpers,
    prettyPrint,
  }

  function doctypes() {
    return vyxDoctypeService.forBusiness(vyxShell.getEnv().businessId)
  }

  function fieldsOf(doctypeId: string): FieldDef[] {
    return doctypes().ask<FieldDef[]>(doctypeId, 'fields', { selTxn: 'brixel' }) ?? []
  }

  /** The fields that a transaction takes from the user; without a known transaction all. */
  function acceptedBy({ targetDoctypeId = '', txnId }: LinkOptions): (field: FieldDef) => boolean {
    const txn = doctypes()
      .ask<TxnDef[]>(targetDoctypeId, 'txns')
      ?.find(({ id }) => id === txnId)
    if (!txn) return () => true
    const actions = typeof txn.actions === 'string' ? txn.actions : txn.actions?.data
    if (!actions) return isSetByHand
    const { userInputFields } = vyxExpressionUtils.lexprExportFn(doctypes(), 'txnActions', 'editObj')(actions, targetDoctypeId)
    return ({ id }) => userInputFields.includes(id!)
  }

  async function choicesFor({ target }: Pick<BuilderOperator, 'target'>, field: FieldDef): Promise<BuilderChoices> {
    if (target === 'userInput') {
      const isNumbered = field.type === 'number' && field.isAutoIncrement
      return choices([{ id: isNumbered ? 'setVal' : 'userInput', label: 'Input from user' }])
    }
    if (target === 'nextVal') return choices([{ id: 'nextVal', label: 'Next Autoincrement Value' }])
    if (target !== 'values') return choices()
    if (field.id === 'envGroups') return choices(groupNames().map((name) => ({ id: name, label: name })))
    if (field.id === 'envAddressbookId') {
      const source = { url: '/txn/list', filters: { doctypeId: 'addressbook' } }
      return choices(await fetchOptions({ ...field, type: 'select', source }), 'name')
    }
    if (field.type === 'switch') return choices(['true', 'false'].map((text) => ({ id: text, label: text })))
    if (field.type !== 'select' && field.type !== 'docpicker') return choices()
    return choices(await fetchOptions(withFilters(field)), field.textField ?? undefined, field.valueField ?? undefined)
  }

  function groupNames(): string[] {
    return (vyxShell.getBsettings().groups?.groups?.list as string[] | undefined) ?? []
  }
}

const domainOf = (id: string): Domain | undefined => (Object.hasOwn(domains, id) ? domains[id] : undefined)
const operatorIds = ({ operators }: Domain, type = '') => (Object.hasOwn(operators, type) ? operators[type]! : [])
const isSetByHand = ({ id }: FieldDef) => !setByServer.includes(id ?? '')

function byLabel(one: FieldDef, other: FieldDef): number {
  const order = (a = '', b = '') => (a < b ? -1 : a > b ? 1 : 0)
  return order(one.label, other.label) || order(one.id, other.id)
}

function choices(data: BuilderChoices['data'] = [], textField = 'label', valueField = 'id'): BuilderChoices {
  return { data, textField, valueField }
}

/** Options that are not written down come from the folder of the field. */
function withFilters(field: FieldDef): FieldDef {
  const source = field.source ?? {}
  if (source.data) return { ...field, source }
  const filters = typeof source.filters === 'string' ? { brixel: source.filters } : source.filters
  return { ...field, source: { ...source, filters: { ...filters, doctypeId: field.doctypeId } } }
}

/** Logical operators below the root stand in brackets. */
function prettyPrint(tree: StoredExprTree): string {
  if (!tree.data) return ''
  const print = (node?: StoredExprTree | null): string => {
    if (!node) return ''
    const text = `${print(node.left)}${node.data} ${print(node.right)}`
    return node.parent && node.type === 'lop' ? `( ${text}) ` : text
  }
  return print(tree)
}
