import { printContext } from 'core/brxl/testing/sample-records'
import { vyxTemplate } from 'core/utils/vyx-template'
import { expect, it } from 'vitest'
import { businessdocs } from './businessdocs'

it('prints days as they are in the firm, where a stored one begins the evening before', () => {
  const licence = { documentName: 'Licence', documentValidFrom: '2026-12-31T18:30:00.000Z', documentValidUpto: '2027-12-30T18:30:00.000Z' }
  const row = { txn_date: '2027-01-01T18:30:00.000Z', attributes: { customFields: { documentsList: [licence] } } }
  const page = vyxTemplate.processTemplate(businessdocs().config.printPreviewTemplate, { ...printContext, row }, { html: true })
  expect(page.match(/\d\d \w{3} \d{4}/g)).toEqual(['02 Jan 2027', '01 Jan 2027', '31 Dec 2027'])
})
