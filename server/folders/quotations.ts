/** An approved quotation becomes a contract. */
import type { FieldsOf, ValuesOf } from 'core/brxl/records'
import { firstPicked, idOf, linesOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { StoredRecord } from 'server/records/stored-record'
import { firmOf } from 'server/txns/firm'
import { editRecords } from 'server/txns/record-changes'
import type { TxnRun } from 'server/txns/txn-run'

export async function approveQuotations(txn: TxnRun<'quotations'>): Promise<StoredRecord[]> {
  const firm = firmOf(txn)
  for (const quotation of txn.records) {
    const { customerId = [], ...offer } = valuesOf(quotation)
    await firm.create('contracts', {
      name: quotation.name || firstPicked(customerId)?.name,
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
  if (idOf(offer.quotationType) !== 'withSSG') return { contractItems: offer.quotationItemsWithoutSSG }
  const lines = linesOf(offer.quotationItemsWithSSG)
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
