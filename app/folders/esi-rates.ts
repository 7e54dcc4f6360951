import type { Folder } from 'app/data/folder-service'
import type { ListReply } from 'app/data/vyx-rowset'
import type { RecordOf } from 'core/brxl/records'
import { getLastDateOfMonth } from 'core/utils/vyx-utility/business-time'
import { valuesOf } from 'core/utils/vyx-utility/record-values'

/** The texts by which a pay run finds the percentages of state insurance: those of the employee and of the employer. */
const policies = ['esiEmployeePercentage', 'esiEmployerPercentage']

/** One that has been insured for longer than any reduced percentage holds. */
const insuredDistrict = { districtInfo: [{ districtId: [1], esiStatus: '', esiRegDate: '' }], districtId: 1 }

/** Answers the percentages of a month: "1.75 % and 4.75 %". Nothing where the texts give none. */
export async function readEsiRates({ doctypes, services: { http } }: Folder): Promise<(month: string, year: string) => string | undefined> {
  const texts = await Promise.all(
    policies.map(async (name) => {
      const { result } = await http.post<ListReply>('/txn/list', { filters: { doctypeId: 'businesspolicy', name } })
      const found = (result as RecordOf<'businesspolicy'>[]).filter((policy) => policy.name === name).sort((a, b) => a.id - b.id)
      return valuesOf(found.at(-1)).definition ?? ''
    }),
  )
  return (month, year) => {
    const payslipDate = getLastDateOfMonth(month, year, doctypes.timezone ?? '')
    const rates = texts.map((expr) => doctypes.run({ row: { ...insuredDistrict, payslipDate } })({ expr }))
    return rates.every((rate) => typeof rate === 'number') ? rates.map((rate) => `${rate} %`).join(' and ') : undefined
  }
}
