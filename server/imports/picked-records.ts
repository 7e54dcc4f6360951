/** Finds the records that cells name: by the text that their picker shows, or by id. */
import type { DoctypeArgs, FieldDef, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { shownFieldIds } from 'core/utils/vyx-template/display-text'
import type { Db } from 'server/db'
import { folderPlan } from 'server/records/folder-plan'
import { isOfFolder } from 'server/records/tables'
import { pickedFolder } from 'server/records/values'
import { cellText, fault, partsOf } from './cells'
import type { Cell } from './read-workbook'

export interface PickedRecords {
  /** Reads, in one query a field, what these cells name. Call it before `idsIn`. */
  look(db: Db, cells: [FieldDef, Cell][]): Promise<void>
  /** The ids of the records that a cell names. */
  idsIn(field: FieldDef, cell: Cell): (number | string)[]
}

type Found = Map<string, (number | string)[]>

export function createPickedRecords(doctypes: VyxDoctypes, args: DoctypeArgs): PickedRecords {
  const known = new Map<FieldDef, Found>()

  return {
    async look(db, cells) {
      const wanted = new Map<FieldDef, Set<string>>()
      for (const [field, cell] of cells) {
        const texts = wanted.get(field) ?? new Set()
        wanted.set(field, texts)
        for (const text of textsIn(field, cell)) if (!known.get(field)?.get(text)?.length) texts.add(text)
      }
      for (const [field, texts] of wanted) {
        const found = known.get(field) ?? new Map()
        known.set(field, found)
        if (texts.size) await find(db, field, [...texts], found)
      }
    },
    idsIn(field, cell) {
      const [whole, ...parts] = textsIn(field, cell)
      const named = (text: string) => known.get(field)?.get(text) ?? []
      return (named(whole).length ? [whole] : parts.length ? parts : [whole]).map((text) => {
        const ids = named(text)
        if (!ids.length) {
          // A newcomer doesn't know that a designation is a product.
          const { label } = folderPlan(doctypes, args, pickedFolder(field)) ?? {}
          throw fault(field, `there is no "${text}"${label ? ` in "${label}"` : ''}.`)
        }
        if (ids.length > 1) throw fault(field, `"${text}" is the name of ${ids.join(' and ')}. Write the number.`)
        return ids[0]
      })
    },
  }

  /** A name counts before an id, so that a product may be called "500". */
  async function find(db: Db, field: FieldDef, texts: string[], found: Found) {
    const folder = folderPlan(doctypes, args, pickedFolder(field))
    if (!folder) return
    const [shown = 'name'] = shownFieldIds(field)
    const rows = await db.rows<{ id: number | string; shown: string | null }>(
      `select id, shown from ${folder.table.name},
         lateral (select trim(lower(regexp_replace(coalesce(attributes -> 'customFields' ->> $3, case $3 when 'name' then name end), '[ \\t\\u00a0]+', ' ', 'g'))) as shown) as named
       where owner_business_id = $1 and deleted_at is null and ${isOfFolder(folder.table, '$2')}
         and (shown = any($4::text[]) or id::text = any($4::text[])) order by id`,
      [args.businessId, folder.id, shown, texts.map((text) => text.toLowerCase())],
    )
    for (const text of texts) {
      const wanted = text.toLowerCase()
      const named = rows.filter((row) => row.shown === wanted)
      const ids = (named.length ? named : rows.filter(({ id }) => String(id).toLowerCase() === wanted)).map(({ id }) => id)
      found.set(text, ids)
    }
  }
}

/** A picker of several records takes their names with commas between them. One name may hold a comma itself. */
function textsIn({ allowMultiple, allowMultipleSelection }: FieldDef, cell: Cell): string[] {
  const text = cellText(cell)
  const parts = allowMultiple || allowMultipleSelection ? partsOf(text) : []
  return parts.length > 1 ? [text, ...parts] : [text]
}
