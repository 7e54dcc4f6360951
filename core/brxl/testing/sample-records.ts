/**
 * Full records of every folder, for tests that print, list or compute. Each field has a value; what matters is written down
 * here, the rest is filled in by type. A select is named by the id of its option.
 */
import type { DoctypeArgs, FieldDef, VyxDoctypes } from 'core/lib/vyx-doctypes'

type Values = Record<string, unknown>

export interface SampleRecord {
  id: number
  name: string
  txnDate: string
  txn_date: string
  type: string
  createdBy: unknown[]
  attributes: { customFields: Values; [key: string]: unknown }
}

const shift = (locationCode: string, shiftCode: string, from: string, to: string) => ({
  locationCode: { id: locationCode, name: locationCode },
  shiftCode,
  inTime: from,
  outTime: to,
})

const salary = {
  ...{ workingHrs: 8, basicSalary: 12000, hra: 2400, conveyance: 800, da: 0, uniform: 250, washing: 100 },
  ...{ tea: 0, food: 0, shoe: 0, gratuity: 0, bonus: 0, bonusPercentage: 8.33 },
}

/** The firm's people, one customer with two sites, and what was agreed, worked, paid and invoiced in July 2017. */
const written: Record<string, { name?: string; values: Values }> = {
  employees: {
    name: 'ravi.kumar',
    values: {
      employeeName: 'Ravi Kumar',
      fatherName: 'Mohan Kumar',
      city: 'Pune',
      state: 'Maharashtra',
      groups: ['team', 'guards'],
      uanNo: '100200300400',
    },
  },
  partners: {
    name: 'North Mill',
    values: {
      groups: ['customers'],
      state: 'Maharashtra',
      locationItems: [
        { locationCode: 'gate', address1: '1 Mill Road', city: 'Pune', state: 'Maharashtra', zipcode: '411001' },
        { locationCode: 'yard', address1: '7 Canal Street', city: 'Goa', state: 'Goa', zipcode: '403001' },
      ],
      shiftItems: [shift('gate', 'day', '0480', '1200'), shift('yard', 'night', '1200', '0480')],
    },
  },
  recruitment: {
    name: 'asha.rane',
    values: {
      recruitmentStatus: 'applied',
      applicantName: 'Asha Rane <Night & Day>',
      beltNo: '118',
      mobile: '98200 12345',
      address1: '4 Station Road',
      address2: '',
      city: 'Pune',
      state: 'Maharashtra',
      zipcode: '411004',
      workExperience: 'Four years at a textile mill, two of them by night',
      height: 168,
      weight: 61,
      chest: 84,
      gender: 'F',
    },
  },
  products: {
    name: 'Security Guard',
    values: { price: 13000, uom: 'Head', productType: 'services', taxable: true, gst: 18, sacCode: '998525' },
  },
  contracts: {
    name: 'Gate and yard',
    values: {
      contractPeriod: { min: '2017-03-31T18:30:00.000Z', max: '2018-03-31T18:29:59.999Z' },
      serviceChargeRate: 5,
      contractItems: [
        {
          locationCode: { id: 'gate', name: 'gate' },
          shiftCode: { id: 'day', name: 'day' },
          qty: 3,
          monthlyRate: 13000,
          amount: 39000,
          workingHrs: 12,
        },
        {
          locationCode: { id: 'yard', name: 'yard' },
          shiftCode: { id: 'night', name: 'night' },
          qty: 1,
          monthlyRate: 15000,
          amount: 15000,
          workingHrs: 12,
        },
      ],
    },
  },
  salarystructure: { values: { ...salary, month: '04', year: '2017' } },
  salarystructuregroups: { values: salary },
  arrears: { values: { ...salary, arrearMonth: '06', arrearYear: '2017', month: '07', year: '2017', noOfInstallments: 1 } },
  advance: { values: { month: '07', year: '2017', advance: 3000, emi: 300 } },
  payslips: {
    name: 'July 2017',
    values: {
      ...{ month: '07', year: '2017', workingDays: 26, attendanceDays: 24, overtimeHrs: 0 },
      ...{ ...salary, basicSalary: 9001, hra: 1800, conveyance: 0, da: 500, uniform: 0, washing: 0, overtime: 0, otherIncome: 0 },
      ...{ totalEarnings: 11301, grossSalary: 10221 },
      ...{ pf: 1080, esi: 0, advance: 300, lwfDeduction: 0, professionalTax: 0, incomeTax: 0, otherDeductions: 0, totalDeductions: 1380 },
      netSalary: 9921,
      contractSalaryItems: [{ locationCode: 'gate' }, { locationCode: 'yard' }],
    },
  },
  invoices: {
    name: 'July 2017',
    values: {
      month: '07',
      year: '2017',
      invoiceNo: 'INV-7',
      serviceName: 'Security Services',
      sacCode: '998525',
      cBillingState: { id: 'Maharashtra' },
      invoiceItems: [
        {
          description: '',
          qty: 1,
          uom: 'Head',
          totalDays: 20,
          monthlyRate: 13000,
          amount: 10000,
          sacCode: '998525',
          cgst: 9,
          sgst: 9,
          igst: 0,
          otherTaxes: 0,
          totalPayable: 12390,
        },
      ],
      totalProductsAmount: 10000,
      serviceChargeRate: 5,
      serviceCharge: 500,
      totalProductsAmountAfterServiceCharge: 10500,
      gstAmt: 1890,
      cgstAmt: 945,
      sgstAmt: 945,
      igstAmt: 0,
      invoiceAmount: 12390,
      netPayable: 12390,
    },
  },
  quotations: {
    name: 'Guards for the mill',
    values: {
      quotationNo: 'Q-12',
      quotationItemsWithSSG: [
        {
          qty: 3,
          salarystructure: { basicSalary: 12000, hra: 2400, uniform: 0, washing: 0, bonus: 0, conveyance: 0 },
          ...{ esiRate: 4.75, epfRate: 12, edliRate: 0.5, pfAdminRate: 0.65 },
          ...{ esiCharges: 684, epfCharges: 1440, edliCharges: 60, pfAdminCharges: 78 },
          monthlyRate: 16662,
          amount: 49986,
          relievingCharges: 8331,
          serviceChargeRate: 10,
          serviceCharge: 5831.7,
          totalProductsAmountAfterServiceCharge: 64148.7,
        },
      ],
    },
  },
  orders: {
    name: 'Torches',
    values: {
      orderNo: 'O-4',
      orderItems: [
        { productQty: 4, productRate: 250, productValue: 1000 },
        { productQty: 1, productRate: 500, productValue: 500 },
      ],
      orderAmount: 1500,
    },
  },
}

const date = '2017-07-04T18:30:00.000Z'

/** How deep a record holds picked records whole: the picked one, and those that it picked. */
const pickedLevels = 2

/** `sampleRecords(library, args)('contracts')` */
export function sampleRecords(vyxDoctypes: VyxDoctypes, args: DoctypeArgs): (doctypeId: string) => SampleRecord {
  return (doctypeId) => recordOf(doctypeId, pickedLevels)

  function recordOf(doctypeId: string, levels: number): SampleRecord {
    const { name = `Sample ${doctypeId}`, values = {} } = written[doctypeId] ?? {}
    const fields = vyxDoctypes.queryDoctype(args)<FieldDef[]>(doctypeId, [{ customFields: 1 }]) ?? []
    return {
      id: 7,
      name,
      txnDate: date,
      txn_date: date,
      type: doctypeId,
      createdBy: levels === pickedLevels ? [recordOf('employees', 0)] : [],
      attributes: { customFields: valuesOf(fields, values, levels) },
    }
  }

  /** The written values, completed for every field. */
  function valuesOf(fields: FieldDef[], values: Values, levels: number): Values {
    const filled = fields.filter(({ type }) => type !== 'link').map((field) => [field.id, valueFor(field, values[field.id ?? ''], levels)])
    return { ...values, ...Object.fromEntries(filled) }
  }

  function valueFor(field: FieldDef, given: unknown, levels: number): unknown {
    if (field.type === 'recordset') {
      const lines = Array.isArray(given) ? (given as Values[]) : [{}, {}]
      return lines.map((line) => valuesOf(field.recordDef ?? [], line, levels))
    }
    if (field.type === 'select') return field.allowMultiple ? (given ?? [optionOf(field).id]) : optionOf(field, given)
    if (field.type === 'docpicker') return levels > 0 && field.doctypeId ? [recordOf(field.doctypeId, levels - 1)] : []
    return given ?? valueByType[field.type ?? 'text']?.(field) ?? `A ${field.label}`
  }
}

function optionOf({ source }: FieldDef, given?: unknown): Values {
  if (typeof given === 'object' && given !== null) return given as Values
  const options = Array.isArray(source?.data) ? (source.data as Values[]) : []
  return options.find(({ id }) => id === given) ?? options[0] ?? { id: 'first', name: 'first', label: 'First' }
}

const valueByType: Record<string, (field: FieldDef) => unknown> = {
  number: () => 26,
  date: () => date,
  switch: () => true,
  range: ({ rangeType }) => (rangeType === 'number' ? { min: 1, max: 5 } : { min: date, max: '2017-07-06T18:29:59.999Z' }),
  media: () => [3],
  location: () => ({ latitude: 18.52, longitude: 73.85, time: date }),
  'map-marker': () => ({ type: 'FeatureCollection', features: [] }),
}

/** What a layout sees beside the record. */
export const printContext = {
  env: { businessName: 'North Gate Security', webServerBaseUrl: 'https://example.com/media/', timezone: '+05:30' },
  businessRow: {
    address1: '12 Hill Road',
    address2: 'Second Floor',
    city: 'Pune',
    zipcode: '411001',
    state: 'Maharashtra',
    telephone: '020 1234',
    phone: '020 1234',
    emailId: 'office@example.com',
    websiteUrl: 'https://example.com',
    attributes: {
      customFields: {
        logo: [],
        gstIn: '27AAACB1234C1Z5',
        panNo: 'AAACB1234C',
        bankDetails: [{ bankName: 'State Bank', bankAcNo: '0012', bankIfscCode: 'SBIN0001' }],
      },
    },
  },
}
