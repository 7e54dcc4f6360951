import { createDoctypes, type FieldDef, type ReferencePath } from 'core/lib/vyx-doctypes'
import { expect, it } from 'vitest'
import { settings } from '../../testing/business'
import { reportAliases } from './report-aliases'

const folder = (to: string, customField: Record<string, FieldDef> = {}, more: ReferencePath[] = []) => ({
  templateId: 'tracking',
  customField,
  referencePaths: [{ type: 'docpicker', path: `attributes.customFields.${to}Id`, doctypeId: to }, ...more],
})
const lines: ReferencePath = {
  type: 'recordset',
  rsPath: 'attributes.customFields.lines',
  path: 'attributes.customFields.lines[{rowIndex}].item',
  doctypeId: 'd',
}
const list: FieldDef = { type: 'recordset', label: 'Lines', recordDef: [{ id: 'qty', type: 'number' }] }
const bsettings = settings({
  folders: { folder: { a: folder('b', { lines: list }, [lines]), b: folder('c'), c: folder('d'), d: folder('a') } },
})

it('reaches the lines of a folder and two records behind it, and ends there', () => {
  const aliases = reportAliases(createDoctypes(), { businessId: 42, bsettings }, 'a')
  expect(aliases.lines).toEqual({
    doctypeId: 'a',
    aliasType: 'recordset',
    recId: 'lines',
    tokens: ['attributes', 'customFields', 'lines'],
    alias: undefined,
  })
  expect(aliases['lines.item']).toEqual({ doctypeId: 'd', aliasType: 'docpicker', tokens: ['item'], alias: 'lines' })
  expect(aliases.bId).toMatchObject({ doctypeId: 'b', tokens: ['attributes', 'customFields', 'bId'], alias: null })
  expect(aliases['bId.cId.dId']).toMatchObject({ doctypeId: 'd', alias: 'bId.cId' })
  expect(Object.keys(aliases).filter((path) => path.split('.').length > 3 && path.startsWith('bId'))).toEqual([])
})
