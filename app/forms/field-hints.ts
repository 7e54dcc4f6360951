/** What people ask about a field that explains itself badly, by folder and field. */

import { numberOf, type Values } from 'core/utils/vyx-print/values'
import { displayFilters } from 'core/utils/vyx-template'
import { firstPicked, linesOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { type FieldDef, fieldPath } from 'core/utils/vyx-utility/records'
import type { RecordForm } from './record-form'

type HintOf = (form: RecordForm, field: FieldDef) => string | undefined

const hints: Record<string, Record<string, HintOf>> = {
  advance: { emi: missingForRepayment },
  employees: { allowLogin: missingForLogin },
  invoices: { invoiceItems: missingForAmounts, invoiceNo: givenLater, netPayable: otherThanSaved },
  orders: { orderNo: givenLater },
  products: { openingStock: takenOnce },
  quotations: { monthlyRate: leftOutOfRate, quotationNo: givenLater },
}

export function hintOf(form: RecordForm, field: FieldDef): string | undefined {
  if (form.context === 'filter') return undefined
  return hints[form.folder?.ref.doctypeId ?? '']?.[field.id ?? '']?.(form, field)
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

function missingForLogin(form: RecordForm, field: FieldDef): string | undefined {
  if (form.value(fieldPath(field)) === true) return undefined
  const isEntered = ['name', 'attributes.customFields.password'].every((path) => form.value(path))
  return isEntered ? 'Yes, once this is saved.' : 'Set a Login Name and a Password.'
}

function missingForRepayment(form: RecordForm, field: FieldDef): string | undefined {
  const isLent = numberOf(form.value('attributes.customFields.advance')) > 0
  return isLent && !numberOf(form.value(fieldPath(field))) ? 'Nothing is kept back from the pay until you enter this.' : undefined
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
function otherThanSaved(form: RecordForm, field: FieldDef): string | undefined {
  const path = fieldPath(field)
  const saved = form.storedValue(path)
  const isSame = Math.abs(numberOf(form.value(path)) - numberOf(saved)) < 0.01
  if (form.isNew || isSame || form.hasChanges()) return undefined
  return `Saved with ${displayFilters().number!(numberOf(saved), 2)}. The contract or a product has changed since.`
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
