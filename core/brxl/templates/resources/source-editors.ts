/** The forms of a data source and of a number sequence. */
import type { FieldDef, QueryFn, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { caption, number, recordset, section, select, text, textarea, toggle } from '../../components/resources/field-builders'
import { chosenValue, folderChoices } from './choices'
import { writingOwnKeys } from './resource-editors'

/** A name is fixed once it is stored. */
const nameAndLabel = (selTxn?: string) => [
  text('id', 'Name', { vyxConstraint: ['alphanumeric'], readonly: selTxn !== 'create' }),
  text('label', 'Label'),
]

export function datasourceEditor(vyxDoctypes: VyxDoctypes): QueryFn<FieldDef[]> {
  return (args) =>
    ({ selTxn, values }) => {
      const folders = folderChoices({ vyxDoctypes, args })
      const fromFolder = [
        select('doctypeId', 'Folder', folders, { textField: 'label', valueField: 'id' }),
        toggle('forceServerFetch', 'Force Server Fetch'),
        section('filtersEditor', 'Filters', [
          textarea('filters', 'Filters', { domain: 'filter', doctypeId: chosenValue(values?.doctypeId) }),
        ]),
      ]
      const source = section('enumEditor', 'Source', [
        caption('msg', '', { defaults: 'Specify Data or pick Folder' }),
        recordset('data', 'Data', [text('id', 'Id'), text('label', 'Label')]),
        section('source', 'Folder/Filter', fromFolder, { path: 'source' }),
      ])
      return [...nameAndLabel(selTxn), section('datasourceEditor', 'Data Source', [source])].map(writingOwnKeys)
    }
}

export const sequenceEditor: QueryFn<FieldDef[]> =
  () =>
  ({ selTxn }) =>
    [...nameAndLabel(selTxn), number('value', 'Value')].map(writingOwnKeys)
