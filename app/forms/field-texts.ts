/** Values as forms write them. */
import type { Folder } from 'app/data/folder-service'
import { createRowFilters, numberAndName } from 'app/lists/row-filters'
import type { Services } from 'app/services'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import type { Filter } from 'core/utils/vyx-template'
import { pickedList } from 'core/utils/vyx-template/display-text'
import { screenText } from 'core/utils/vyx-template/screen-text'
import { isObject } from 'core/utils/vyx-utility/objects'
import { typeOf } from './field-list'
import type { SourceForm } from './option-sources'
import { pickedFolder } from './picked-folder'
import type { Row } from './record-form'

/** Makes the texts of one field. */
export function fieldTexts(services: Services, field: FieldDef, form?: SourceForm): (value: unknown) => string {
  const { timezone } = services.vyxShell.getEnv()
  const write = (value: unknown) => screenText(field, value, timezone)
  if (!['docpicker', 'autocomplete'].includes(typeOf(field))) return write
  const named = withNames(pickedFolder(services, field, form))
  return (value) =>
    pickedList(value)
      .map((row) => named(write([row]), row))
      .join(', ')
}

/** Where the number of a record is all that a text says, its name stands beside it. */
export function withNames(folder: Folder | undefined, between = ' '): (text: string, row: unknown) => string {
  let headingOf: Filter | undefined
  return (text, row) => {
    if (!folder || !isObject(row) || text !== String((row as Row).id)) return text
    headingOf ??= createRowFilters(folder).vyxHeading!
    return numberAndName(text, headingOf(row), between)
  }
}
