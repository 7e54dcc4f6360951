/** The firm that guards "Dock 4", for the tests of invoices: it sits in Maharashtra, and its guards are taxed. */
import type { TestServer } from 'server/http/testing'
import { openWorks } from 'server/payroll/testing'

type Values = Record<string, unknown>

export async function openBilledWorks(test: TestServer, handle?: string) {
  const works = await openWorks(test, handle)
  const { boss, guard } = works
  const locationItems = [
    { locationCode: 'Goa', state: 'Goa' },
    { locationCode: 'Mumbai', state: 'Maharashtra', headOffice: true },
  ]
  const gstInItems = [
    { gstIn: '27OWN', locationCode: ['Mumbai'], state: 'Maharashtra' },
    { gstIn: '30OWN', locationCode: ['Goa'], state: 'Goa' },
  ]
  const profile = { name: 'Works', state: 'Maharashtra', locationItems, gstInItems }
  const edits = { [`resources.profile.${boss.businessId}.profile`]: profile }
  await boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })
  await boss.apply('products', 'edit', guard, { taxable: true, gst: '18' })

  return {
    ...works,
    /** Runs the invoices. Answers the rows of the result without their headings. */
    async bill(month: string, chosen: Values = {}) {
      const answer = await boss.apply('invoices', 'generateInvoice', null, { month, year: '2026', ...chosen })
      if (typeof answer === 'string') return answer as never
      return answer.at(-1).message.slice(1) as { title: string; status: string; err?: string }[]
    },
    /** Those of a contract, in the order of their numbers. */
    async invoices(contractId: number): Promise<any[]> {
      const found = await boss.list('invoices', { attributes: { customFields: { contractId: [contractId] } } })
      return found.map(({ attributes }: any) => attributes.customFields).sort((a: any, b: any) => Number(a.invoiceNo) - Number(b.invoiceNo))
    },
  }
}
