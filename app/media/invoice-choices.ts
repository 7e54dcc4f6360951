/** What can be chosen for the print of one invoice. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import type { PrintedRecord } from 'core/utils/vyx-print'
import type { Values } from 'core/utils/vyx-print/values'
import { firstPicked, idOf, linesOf, valuesOf } from 'core/utils/vyx-utility/record-values'

/** Nobody picks among the layouts of another firm. */
export function invoiceFields(invoice: PrintedRecord, profile: Values, isShared: boolean): FieldDef[] {
  const addresses = (id: string, label: string, sites: Values[], keyOf: (site: Values, position: number) => unknown): FieldDef => ({
    ...{ id, label, type: 'select', valueField: 'id', textField: 'text' },
    source: {
      data: sites.map((site, position) => ({
        id: keyOf(site, position),
        text: `${site.locationCode ?? ''} Address : ${site.address1 ?? ''}`,
      })),
    },
  })
  const layout: FieldDef = {
    ...{ id: 'printTemplate', label: 'Print Template', type: 'docpicker', doctypeId: 'printTemplate' },
    ...{ textFields: { name: true }, valueField: 'id', primaryFilterId: 'id' },
    source: { service: 'vyxTrackingService', doctypeId: 'printTemplate', filters: '', rowTemplateUrl: 'partials/tracking-row.html' },
  }
  const fields: FieldDef[] = [
    ...(isShared ? [] : [layout]),
    { id: 'summaryReport', label: 'Summary Report', type: 'switch' },
    addresses(
      'businessLocation',
      'Choose Business Billing Address Location Code : ',
      linesOf(profile.locationItems),
      ({ locationCode }) => locationCode,
    ),
    addresses('customerLocation', 'Choose Customer Billing Address Location Code : ', sitesOf(invoice), (_, position) => position),
  ]
  return fields.filter(({ source }) => (source?.data as unknown[] | undefined)?.length !== 0)
}

const sitesOf = (invoice: PrintedRecord) => linesOf(valuesOf(firstPicked(valuesOf(invoice).customerId)).locationItems)

interface ChoiceGroup {
  group: 'city' | 'location' | 'designation'
  items: { id: string; label: string }[]
}

/** The lines of the invoice by city, by site and by designation, each once. */
export function invoiceChoices(invoice: PrintedRecord): ChoiceGroup[] {
  const lines = linesOf(valuesOf(invoice).invoiceItems)
  const codes = different(lines.map(({ locationCode }) => idOf(locationCode)))
  const cities = different(codes.map((code) => sitesOf(invoice).find(({ locationCode }) => locationCode === code)?.city))
  const designations = new Map(lines.map(({ designation }) => [String(firstPicked(designation)?.id ?? ''), firstPicked(designation)?.name]))
  designations.delete('')
  const groups: ChoiceGroup[] = [
    { group: 'city', items: cities.map((id) => ({ id, label: ` City : ${id}` })) },
    { group: 'location', items: codes.map((id) => ({ id, label: ` Loc : ${id}` })) },
    { group: 'designation', items: [...designations].map(([id, name]) => ({ id, label: ` Designation : ${name}` })) },
  ]
  return groups.filter(({ items }) => items.length > 0)
}

const different = (values: unknown[]) => [...new Set(values.filter(Boolean))] as string[]
