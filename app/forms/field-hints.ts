/** What people ask about a field that explains itself badly, by folder and field. */
import { usualEsiRates } from 'core/brxl/extensions/esi-rates'
import { numberOf, sumOf, type Values } from 'core/utils/vyx-print/values'
import { displayFilters } from 'core/utils/vyx-template'
import { firstPicked, idOf, linesOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { type FieldDef, fieldPath } from 'core/utils/vyx-utility/records'
import { toBox } from './business-clock'
import type { RecordForm } from './record-form'

type HintOf = (form: RecordForm, field: FieldDef) => string | undefined

const offerHasChanged = otherThanSaved('The salary or the rate of ESI has changed since.', offeredIn)

const hints: Record<string, Record<string, HintOf>> = {
  advance: { emi: missingForRepayment },
  contracts: {
    contractItems: sitesOfOthers,
    contractPeriod: missingForRuns,
    dailyOldRate: missingOldRate('dailyRate'),
    esiEmpPercentage: rateOfPolicy(usualEsiRates.employer),
    locationCode: missingSites,
    oldRate: missingOldRate('monthlyRate'),
    salarystructureGroupId: countsBefore('paid'),
    serviceChargeRate: countsBefore('invoiced'),
    shiftCode: missingShifts,
    workingDaysItems: daysOfBills,
  },
  employees: { allowLogin: missingForLogin, esiPercentage: rateOfPolicy(usualEsiRates.employee), groups: missingForWork },
  invoices: {
    cgstIn: missingGstIn,
    invoiceItems: missingForAmounts,
    invoiceNo: givenLater,
    invoiceType: typeOnceSaved,
    netPayable: otherThanSaved('The contract or a product has changed since.'),
  },
  orders: { orderNo: givenLater },
  partners: { locationCode: missingForShifts },
  products: {
    gst: (form, field) => (idOf(form.value(fieldPath(field))) == null ? 'Invoices add no GST until you choose one.' : undefined),
    openingStock: takenOnce,
    taxable: (form, field) => (form.value(fieldPath(field)) ? undefined : 'Invoices add GST only when this is on.'),
  },
  quotations: {
    monthlyRate: leftOutOfRate,
    quotationItemsWithoutSSG: sitesOfOthers,
    quotationItemsWithSSG: (form, field) => sitesOfOthers(form, field) ?? offerHasChanged(form, field),
    quotationNo: givenLater,
  },
  resources: { visibleExpr: () => onlyTidies },
  salarystructuregroups: { basicSalary: countsBefore('paid') },
}

const onlyTidies =
  'It tidies the form. Who may view a record finds the field in tables and reports too. What only some may know belongs in a folder of its own.'

export function hintOf(form: RecordForm, field: FieldDef): string | undefined {
  if (form.context === 'filter') return undefined
  // The steps of every folder have the same form.
  if (field.id === 'permissionsEditor') return whoMayRun(form)
  const hint = hints[form.folder?.ref.doctypeId ?? '']?.[field.id ?? '']
  // Of several records nobody sees here what they hold, but the customer whom they are given.
  return Array.isArray(form.value('id')) && hint !== missingGstIn ? undefined : hint?.(form, field)
}

const openSteps = ['create', 'edit', 'delete', 'print', 'view']

/**
 * An emptied rule opens "View" of Payslips to all guards and closes "Upload Data" to everybody, and one for a group closes the step to
 * whoever writes it.
 */
function whoMayRun(form: RecordForm): string | undefined {
  const [id, rule, conditions] = ['id', 'permissions', 'conditions'].map((path) => String(form.value(path) ?? '').trim())
  // "not" leaves others out.
  const isForSome = /\benv/.test(rule!) && !/"(admin|team)"|\bnot\b/.test(rule!)
  if (rule) return isForSome ? 'Administrators may not run this step unless the rule names their group "admin".' : undefined
  const isBuiltIn = form.value('system') === true
  if (conditions || (isBuiltIn && openSteps.includes(id!))) return 'Without a rule everybody may run this step.'
  // Steps that each folder of a kind has bring a "check", which then decides. Those of a single folder have none.
  return isBuiltIn && form.value('check') === undefined ? 'Without a rule nobody may run this step.' : undefined
}

/** Businesses whose numbers follow no sequence type them. */
function givenLater(form: RecordForm, field: FieldDef): string | undefined {
  return form.context === 'create' && form.isLocked(field) ? 'Comes by itself when this is saved.' : undefined
}

/** The stock in hand of a stored product follows the documents that move it. */
function takenOnce(form: RecordForm, field: FieldDef): string | undefined {
  const path = fieldPath(field)
  return form.isNew || form.value(path) === form.storedValue(path) ? undefined : 'Stock In Hand stays as it is.'
}

function missingForRuns(form: RecordForm, field: FieldDef): string | undefined {
  const isEntered = Object.values(form.value<Values>(fieldPath(field)) ?? {}).some(Boolean)
  return isEntered ? undefined : 'Needed for payslips and invoices.'
}

/** March is often billed when the contract has been renewed for April already. */
function missingOldRate(rate: 'monthlyRate' | 'dailyRate'): HintOf {
  return (form, field) => {
    const path = fieldPath(field).replace(/\w+$/, rate)
    const [now, before] = [form.value(path), form.storedValue(path)]
    if (!numberOf(before) || now === before || numberOf(form.value(fieldPath(field)))) return undefined
    return 'Until you enter this, days before "Applicable From" cost the new rate or are not billed.'
  }
}

/** No day can be entered from which it holds. */
function countsBefore(done: 'paid' | 'invoiced'): HintOf {
  return (form, field) => {
    const path = fieldPath(field)
    const [now, before] = [form.value(path), form.storedValue(path)].map((value) => numberOf(idOf(value)))
    return form.isNew || !before || now === before ? undefined : `It also counts for months before that are not ${done} yet.`
  }
}

/** Who works all days but Sundays is otherwise expected to bring the whole monthly rate. */
function daysOfBills(form: RecordForm, field: FieldDef): string | undefined {
  if (linesOf(form.value<Values[]>(fieldPath(field))).length) return undefined
  return 'Invoices divide the monthly rate by all days of the month. Enter fewer days here.'
}

/** Sites and shifts of a contract are chosen among those of its customer. */
const customerOf = (form: RecordForm) => firstPicked(form.value<Values[]>('attributes.customFields.customerId'))

function missingSites(form: RecordForm): string | undefined {
  const customer = customerOf(form)
  if (!customer) return 'Pick the "Customer" of the contract first.'
  return linesOf(valuesOf<{ locationItems?: Values[] }>(customer).locationItems).length
    ? undefined
    : `Add "Locations" to ${customer.name} first.`
}

/** Lines keep their site when another customer is picked, or when he has renamed it. Nobody finds its shifts then. */
function sitesOfOthers(form: RecordForm, field: FieldDef): string | undefined {
  const customer = customerOf(form)
  const own = linesOf(valuesOf<{ locationItems?: Values[] }>(customer).locationItems).map(({ locationCode }) => locationCode)
  const sites = linesOf(form.value<Values[]>(fieldPath(field))).map(({ locationCode }) => idOf(locationCode))
  const others = [...new Set(sites)].filter((site) => site && !own.includes(site))
  return own.length && others.length ? `Choose a site of ${customer!.name} in place of ${joined(others as string[])}.` : undefined
}

function missingShifts(form: RecordForm, field: FieldDef): string | undefined {
  const customer = customerOf(form)
  const site = idOf(form.value<Values>(fieldPath(field).replace(/\w+$/, 'locationCode')))
  if (!customer) return undefined
  if (!site) return 'Choose the "Location Code" first.'
  const shifts = linesOf(valuesOf<{ shiftItems?: Values[] }>(customer).shiftItems)
  return shifts.some(({ locationCode }) => idOf(locationCode) === site) ? undefined : `Add "Shifts" for ${site} to ${customer.name} first.`
}

function missingForShifts(form: RecordForm, field: FieldDef): string | undefined {
  if (!fieldPath(field).includes('shiftItems')) return undefined
  const sites = linesOf<Values>(form.value('attributes.customFields.locationItems'))
  return sites.some(({ locationCode }) => locationCode) ? undefined : 'Add "Locations" first.'
}

function missingForWork(form: RecordForm, field: FieldDef): string | undefined {
  const groups = [form.value<unknown[]>(fieldPath(field)) ?? []].flat().map((group) => idOf(group))
  if (groups.some((group) => group !== 'team')) return undefined
  return form.isLocked(field)
    ? 'Only an administrator can add groups, such as "Guards" for the roster.'
    : 'Tick "Guards" for the roster, "Admin" for whoever plans, pays and invoices.'
}

function missingForLogin(form: RecordForm, field: FieldDef): string | undefined {
  if (form.value(fieldPath(field)) === true) return hasLeft(form) ? 'Clear the Login Name to end the login.' : undefined
  const groups = form.fields.find(({ id }) => id === 'groups')
  // Who hires without being an administrator gives a login to those whom she enters herself.
  if (!form.isNew && groups && form.isLocked(groups)) return 'Only an administrator can give somebody a login later.'
  const [name, password] = ['name', 'attributes.customFields.password'].map((path) => String(form.value(path) ?? ''))
  if (!name || !password) return 'Set a Login Name and a Password.'
  return password.length < 6 ? 'The Password needs at least 6 characters.' : 'Yes, once this is saved.'
}

/** His last day is over. */
function hasLeft(form: RecordForm): boolean {
  const [left, today] = [form.value('attributes.customFields.dateOfLeaving'), new Date()].map((day) =>
    toBox('date', day, form.folder?.doctypes.timezone),
  )
  return Boolean(left) && left! < today!
}

function rateOfPolicy(usual: number): HintOf {
  return (form, field) => (numberOf(form.value(fieldPath(field))) === usual ? 'Payslips take the rate of "Business Policy".' : undefined)
}

function missingForRepayment(form: RecordForm, field: FieldDef): string | undefined {
  const isLent = numberOf(form.value('attributes.customFields.advance')) > 0
  return isLent && !numberOf(form.value(fieldPath(field))) ? 'Nothing is kept back from the pay until you enter this.' : undefined
}

/** Without one the invoice counts as one to another state, and in the returns as one to somebody who is not registered. */
function missingGstIn(form: RecordForm, field: FieldDef): string | undefined {
  const isWritten = form.context === 'create' || form.context === 'edit'
  if (!isWritten || idOf(form.value(fieldPath(field)))) return undefined
  const registrations = linesOf(valuesOf<{ gstInItems?: Values[] }>(customerOf(form)).gstInItems).filter(({ gstIn }) => gstIn)
  // Several invoices take the only one when they are saved.
  const isOpen = registrations.length > (Array.isArray(form.value('id')) ? 1 : 0)
  return isOpen ? 'Choose one. Tax and returns follow it.' : undefined
}

/** The server has the type follow the taxes, where a firm has no rule of its own. Only invoices written by hand have none. */
function typeOnceSaved(form: RecordForm, field: FieldDef): string | undefined {
  void form.revision
  const type = idOf(form.value<Values>(fieldPath(field)))
  if (form.context !== 'edit' || !type || field.expr || !form.isLocked(field)) return undefined
  const isTaxed = numberOf(form.value('attributes.customFields.totalTaxesAmount')) > 0
  if (type === (isTaxed ? 'taxInvoice' : 'billOfSupply')) return undefined
  return `${isTaxed ? 'Tax Invoice' : 'Bill Of Supply'}, once this is saved.`
}

function missingForAmounts(form: RecordForm, field: FieldDef): string | undefined {
  // Texts compute the lines in place.
  void form.revision
  const unpriced = linesOf(form.value<Values[]>(fieldPath(field))).filter(({ amount }) => !numberOf(amount))
  const lacks = (...ids: string[]) => unpriced.some((line) => ids.every((id) => !numberOf(line[id])))
  const hasNoDays = unpriced.length > 0 && !numberOf(form.value('attributes.customFields.workingDays'))
  const missing = [
    ...(hasNoDays ? ['"Working Days"'] : []),
    ...(lacks('monthlyRate', 'dailyRate') ? ['"Monthly Rate"'] : []),
    ...(lacks('attendanceDays', 'overtimeHrs') ? ['"Attendance Days"'] : []),
  ]
  return missing.length ? `The amount is 0.00 until you enter ${joined(missing)}.` : undefined
}

/** Amounts follow the contract and the products, also those of an invoice that the customer has already. */
function otherThanSaved(reason: string, amountOf: (value: unknown) => number = numberOf): HintOf {
  return (form, field) => {
    // Texts compute the lines of a list in place.
    void form.revision
    const path = fieldPath(field)
    const saved = amountOf(form.storedValue(path))
    const isSame = Math.abs(amountOf(form.value(path)) - saved) < 0.01
    if (form.isNew || isSame || form.hasChanges()) return undefined
    return `Saved with ${displayFilters().number!(saved, 2)}. ${reason}`
  }
}

function offeredIn(lines: unknown): number {
  return sumOf(linesOf(lines as Values[] | null), 'totalProductsAmountAfterServiceCharge')
}

const leftOut = { da: 'dearness allowance', tea: 'tea', food: 'food', shoe: 'shoes' }

/** A guard earns more than such a rate was built up from. */
function leftOutOfRate(form: RecordForm, field: FieldDef): string | undefined {
  const linePath = fieldPath(field).replace(/\.\w+$/, '')
  const group: Values = valuesOf(firstPicked(form.value<Values>(linePath)?.salarystructureGroupId))
  const heads = Object.entries(leftOut).filter(([id]) => numberOf(group[id]) > 0)
  if (!heads.length) return undefined
  const amount = heads.reduce((sum, [id]) => sum + numberOf(group[id]), 0)
  return `Not in the rate: ${joined(heads.map(([, name]) => name))}, ${displayFilters().number!(amount, 2)} a month.`
}

const joined = (names: string[]) => [names.slice(0, -1).join(', '), names.at(-1)].filter(Boolean).join(' and ')
