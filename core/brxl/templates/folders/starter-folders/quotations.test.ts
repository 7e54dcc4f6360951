import { businessId, newBusinessArgs } from 'core/brxl/testing/new-business'
import { openForm, picked } from 'core/brxl/testing/open-form'
import { printContext } from 'core/brxl/testing/sample-records'
import { vyxTemplate } from 'core/utils/vyx-template'
import { describe, expect, it } from 'vitest'
import { quotationTempl } from './config/quotationTempl'

type Values = Record<string, any>

const priced = (group: Values | null, line: Values) => {
  const item = { salarystructureGroupId: group ? picked(group) : [], ...line }
  return openForm('quotations', { quotationItemsWithSSG: [item] }).values.quotationItemsWithSSG as Values[]
}

const wages = { basicSalary: 10000, hra: 2000, conveyance: 500, uniform: 300, washing: 200, bonus: 0, bonusPercentage: 8.33 }
const monthly = { ...wages, bonusPolicy: { id: 'monthly' } }

describe('a quotation line', () => {
  it('builds its price up from the salary of the group', () => {
    const [line] = priced(monthly, { qty: 2, serviceChargeRate: 10, monthlyRate: 1 })
    expect(line).toMatchObject({ esiSalary: 12800, esiCharges: 608, epfCharges: 1200, edliCharges: 50, pfAdminCharges: 65 })
    expect(line).toMatchObject({ salarystructure: { bonus: 833 }, monthlyRate: 15756, amount: 31512, relievingCharges: 5252 })
    expect(line.serviceCharge).toBeCloseTo(3676.4)
    expect(line.totalProductsAmountAfterServiceCharge).toBeCloseTo(40440.4)
  })

  it('follows the number of heads', () => {
    const values = { quotationItemsWithSSG: [{ salarystructureGroupId: picked({ basicSalary: 12000, hra: 2400 }), qty: 3 }] as Values[] }
    const [line] = values.quotationItemsWithSSG
    openForm('quotations', values)
    expect(line).toMatchObject({ monthlyRate: 16662, amount: 49986, relievingCharges: 8331 })
    line.qty = 1
    openForm('quotations', values)
    expect(line).toMatchObject({ monthlyRate: 16662, amount: 16662, relievingCharges: 2777 })
  })

  it.each<[string, Values | null, Values]>([
    ['no bonus where none applies', { ...monthly, bonus: 500, bonusPolicy: { id: 'na' } }, { salarystructure: { bonus: 0 } }],
    ['the bonus that was agreed', { ...monthly, bonus: 500 }, { salarystructure: { bonus: 500 } }],
    ['nothing without a group', null, { monthlyRate: 0, amount: 0, totalProductsAmountAfterServiceCharge: 0 }],
  ])('has %s', (_name, group, figures) => {
    expect(priced(group, { qty: 2 })[0]).toMatchObject(figures)
  })

  it('leaves state insurance out where a business added a switch for it to its groups', () => {
    const args = structuredClone(newBusinessArgs())
    const { folders } = args.bsettings as { folders: Values }
    folders.folder[businessId].salarystructuregroups.customField.deductEsi = {
      type: 'select',
      label: 'Deduct ESI',
      datasource: 'deductEsi',
    }
    const item: Values = { salarystructureGroupId: picked({ ...monthly, deductEsi: { id: 'no', label: 'no' } }) }
    openForm('quotations', { quotationItemsWithSSG: [item] }, {}, args)
    expect(item).toMatchObject({ esiSalary: 12800, esiCharges: 0 })
  })

  it('offers the shifts of its own site', () => {
    const shift = (site: string, shiftCode: string) => ({ locationCode: { id: site }, shiftCode })
    const customerId = picked({ shiftItems: [shift('gate', 'day'), shift('yard', 'night')] })
    const lines = [{ locationCode: { id: 'yard' } }, {}]
    const offered = (editIdx: number) => {
      const { field } = openForm('quotations', { customerId, quotationItemsWithoutSSG: lines }, { editIdx })
      return field('quotationItemsWithoutSSG.shiftCode').source?.data
    }
    expect(offered(0)).toEqual([{ id: 'night', name: 'night' }])
    expect(offered(1)).toEqual([])
  })
})

it.each([
  [undefined, []],
  ['withSSG', ['quotationItemsWithSSG']],
  ['withoutSSG', ['quotationItemsWithoutSSG']],
])('of type %s it shows the lists %j', (id, shown) => {
  const { field } = openForm('quotations', { quotationType: id && { id } })
  expect(['quotationItemsWithSSG', 'quotationItemsWithoutSSG'].filter((list) => field(list).visible)).toEqual(shown)
})

describe('the letter', () => {
  const letter = (txn_date: string | undefined, customFields: Values = {}) =>
    vyxTemplate.processTemplate(quotationTempl(), { ...printContext, row: { txn_date, attributes: { customFields } } }, { html: true })

  it.each([
    ['2017-06-29T18:30:00.000Z', 'Service tax will'],
    ['2017-06-30T18:30:00.000Z', 'Gst will'],
    [undefined, 'Gst will'],
  ])('of %s says: %s be charged extra', (date, sentence) => {
    expect(letter(date)).toContain(sentence)
  })

  it('shows lines at an entered rate only where no list of priced lines was stored', () => {
    const entered = { quotationItemsWithoutSSG: [{ designation: [{ name: 'Gunman' }], monthlyRate: 15000 }] }
    expect(letter(undefined, entered)).toContain('GUNMAN')
    expect(letter(undefined, { ...entered, quotationItemsWithSSG: [] })).not.toMatch(/GUNMAN|PARTICULARS/)
  })
})
