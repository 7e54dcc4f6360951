import type { FieldDef } from 'core/utils/vyx-utility/records'
import type { DoctypeLibrary } from 'expressions/run/doctype-library'
import { sampleLibrary } from './sample-library'

/** A record as an expression sees it: by field id, and with picked records in place of ids. */
type SampleRecord = { id: number; name: string; [field: string]: unknown }

const custom = (id: string, type: string, more: Partial<FieldDef> = {}): FieldDef => ({
  id,
  type,
  path: `attributes.customFields.${id}`,
  ...more,
})

const furtherFields: Record<string, FieldDef[]> = {
  orders: [
    custom('qty', 'number'),
    custom('priority', 'select'),
    custom('place', 'location'),
    custom('load', 'range', { rangeType: 'number) or (true' }),
  ],
  employees: [custom('skills', 'recordset', { recordDef: [{ id: 'level', type: 'number' }] })],
}

export const orderLibrary: DoctypeLibrary = {
  ...sampleLibrary,
  queryDoctype: (args) => (doctypeId, query, data) => {
    const answer = sampleLibrary.queryDoctype(args)(doctypeId, query, data)
    return Array.isArray(answer) ? [...answer, ...furtherFields[doctypeId]] : answer
  },
}

const asha: SampleRecord = { id: 1, name: 'Asha', city: 'Pune', salary: 44, skills: [{ level: 5 }, { level: 2 }] }
const ravi: SampleRecord = { id: 2, name: "Ravi O'Neil", city: 'Delhi', salary: 25, managerId: [asha], skills: [] }
const mina: SampleRecord = { id: 3, name: 'Mina', city: 'Pune', salary: 31, managerId: [ravi], skills: [{ level: 3 }] }
export const employees = [asha, ravi, mina]

const day = (text: string) => new Date(`${text}T00:00:00Z`)

export const orders: SampleRecord[] = [
  {
    id: 11,
    name: 'Gate "North"',
    txnDate: day('2024-03-01'),
    createdBy: [asha],
    amount: 500,
    qty: 5,
    status: 'open',
    priority: 1,
    remarks: '12" pipe',
    urgent: false,
    dueDate: day('2024-03-10'),
    period: { min: day('2024-03-01'), max: day('2024-03-05') },
    employeeId: [mina],
    lines: [
      { item: 'pipe', qty: 2, rate: 200, checkedBy: [ravi] },
      { item: 'bolt', qty: 10, rate: 10, checkedBy: [asha] },
    ],
  },
  {
    id: 12,
    name: "Dock 'B'",
    txnDate: day('2024-04-01'),
    createdBy: [ravi],
    amount: 100,
    qty: 0,
    status: 'late',
    remarks: 'Z:\\temp',
    urgent: true,
    dueDate: day('2024-03-20'),
    employeeId: [ravi],
    lines: [],
  },
  {
    id: 13,
    name: 'back\\slash',
    txnDate: day('2024-05-01'),
    createdBy: [asha],
    amount: 99.5,
    qty: 4,
    status: 'done',
    priority: '1',
    remarks: '42',
    urgent: true,
    dueDate: day('2024-06-01'),
    period: { min: day('2024-05-01'), max: day('2024-06-05') },
    employeeId: [asha],
    lines: [{ item: 'bolt', qty: 50, rate: 2, checkedBy: [mina] }],
  },
  {
    id: 14,
    name: 'two\nlines',
    txnDate: day('2024-06-01'),
    createdBy: [mina],
    amount: 750,
    qty: 3,
    status: 'open',
    remarks: '2024-01-31',
    urgent: false,
    lines: [{ item: 'rope', qty: 1, rate: 750 }],
  },
  {
    id: 15,
    name: 'x" or true or "',
    txnDate: day('2024-06-02'),
    createdBy: [mina],
    amount: 1,
    remarks: "it's 100%",
    dueDate: day('2024-06-02'),
  },
]

/** The row that the database holds of a record. */
export function toRow(record: SampleRecord): unknown[] {
  const { id, name, txnDate = null, createdBy, ...customFields } = record
  return [id, name, txnDate, pickedIds(createdBy)?.[0] ?? null, JSON.stringify({ customFields: withIds(customFields) })]
}

function withIds(record: object): object {
  return Object.fromEntries(
    Object.entries(record).map(([id, value]) => {
      const isList = Array.isArray(value)
      return [id, pickedIds(value) ?? (isList ? value.map(withIds) : value)]
    }),
  )
}

function pickedIds(value: unknown): number[] | undefined {
  return Array.isArray(value) && value[0]?.id ? value.map(({ id }) => id) : undefined
}
