/** An approved quotation becomes a contract. */
import type { FieldsOf, RecordOf, ValuesOf } from 'core/brxl/records'
import type { StoredRecord } from 'server/records/stored-record'
import { firmOf } from './firm'
import { editRecords } from './record-changes'
import type { TxnRun } from './txn-run'

export async function approveQuotations(txn: TxnRun): Promise<StoredRecord[]> {
  const firm = firmOf(txn)
  for (const quotation of txn.records as unknown as RecordOf<'quotations'>[]) {
    const { customerId = [], ...offer } = quotation.attributes.customFields
    await firm.create('contracts', {
      name: quotation.name || customerId[0]?.name,
      quotationId: quotation.id,
      customerId,
      monthlyRateSwitch: true,
      ...offered(offer),
    })
  }
  return editRecords(txn)
}

/** Rates and service charge that add up to the offer. */
function offered(offer: ValuesOf<'quotations'>): FieldsOf<'contracts'> {
  if (offer.quotationType?.id !== 'withSSG') return { contractItems: offer.quotationItemsWithoutSSG }
  const lines = offer.quotationItemsWithSSG ?? []
  const rates = new Set(lines.map(({ serviceChargeRate = 0 }) => serviceChargeRate))
  // A contract has one service charge. Where the lines differ, it is a part of their rates.
  const [serviceChargeRate] = rates.size === 1 ? rates : [0]
  const contractItems = lines.map(({ locationCode, designation, shiftCode, salarystructureGroupId, qty, from, ...prices }) => {
    const { monthlyRate = 0, relievingCharges = 0, serviceCharge = 0 } = prices
    const charges = relievingCharges + (rates.size === 1 ? 0 : serviceCharge)
    const rate = monthlyRate + (qty ? charges / qty : 0)
    return { locationCode, designation, shiftCode, salarystructureGroupId, qty, from, monthlyRate: rate }
  })
  return { serviceChargeRate, contractItems }
}
