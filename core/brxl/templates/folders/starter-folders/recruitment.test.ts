import { openForm } from 'core/brxl/testing/open-form'
import { vyxTemplate } from 'core/utils/vyx-template'
import { expect, it } from 'vitest'
import { recruitment } from './recruitment'

it('shows 16 fields, or all but the marker', () => {
  const ids = Object.keys(recruitment().config.customField ?? {})
  const shown = (showAllFields: boolean) => {
    const { field } = openForm('recruitment', { showAllFields })
    return ids.filter((id) => field(id).visible !== false)
  }
  expect(ids).toHaveLength(85)
  expect(shown(false)).toHaveLength(16)
  expect(ids.filter((id) => !shown(true).includes(id))).toEqual(['locationMarker'])
})

it('locks the present address of an approved applicant', () => {
  const locked = (id: string) => {
    const { field } = openForm('recruitment', { recruitmentStatus: { id } })
    return ['address1', 'address2', 'city', 'state', 'zipcode', 'permanentCity'].filter((each) => field(each).readonly)
  }
  expect(locked('approved')).toEqual(['address1', 'address2', 'city', 'state', 'zipcode'])
  expect(locked('rejected')).toEqual([])
})

it('prints values as text, and no comma without a second address line', () => {
  const print = (customFields: object, businessRow: object) => {
    const data = { row: { id: 7, attributes: { customFields } }, businessRow, env: { businessName: 'North Gate' } }
    return vyxTemplate.processTemplate(recruitment().config.printPreviewTemplate, data, { html: true })
  }
  const page = print({ applicantName: '<b>Night & Day</b>' }, { address1: '12 Hill Road', city: 'Pune' })
  expect(page).toContain('&lt;b&gt;Night &amp; Day&lt;/b&gt;')
  expect(page).toContain('>12 Hill Road</div>')
  expect(page).toContain('>Pune</div>')
})
