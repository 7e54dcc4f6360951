/** Whom a line means that is in the folder already. Uploaded anew, each line that was corrected in its file would make a second one. */
import type { Db } from 'server/db'
import type { Folder } from 'server/records/folder'
import { fieldId } from 'server/records/folder-plan'
import { isOfFolder } from 'server/records/tables'
import { neededName } from 'server/txns/rules'
import { cellText } from './cells'
import type { Cells } from './lines'

type RecordId = number | string

interface Known {
  id: RecordId
  name: string
  numbers: Map<string, string>
}

export interface Namesakes {
  /** Somebody of the same name, and whether the line surely means him. */
  find(cells: Cells): { id: RecordId; isMeant: boolean } | undefined
  /** Somebody of another name with the same papers, and which: the field's id. */
  holder(cells: Cells): { id: RecordId; name: string; paper: string } | undefined
  add(cells: Cells, id: RecordId): void
  /** Two lines that mean the same one share a key. */
  keysOf(cells: Cells): string[]
}

/** A family may share these, so they tell something only where nobody knows more. */
const addresses = ['mobile', 'email', 'emailId']

/** Everybody has his own. */
const ownNumbers = ['aadharNo', 'panNo', 'uanNo', 'esicNo', 'pfNo', 'bankAcNo', 'code', ...addresses]

/** No two people have the same, whatever their names: one of them is here twice, or has a wrong one. */
const papers = ['aadharNo', 'panNo', 'uanNo', 'esicNo']
const foldersOfPeople = ['employees', 'recruitment']

/** Without a number two guards of one name may be two people. Of two such customers nobody could tell which is meant. */
const namedOnce = ['partners', 'products']

export async function readNamesakes(db: Db, folder: Folder): Promise<Namesakes> {
  const nameField = neededName(folder)
  const hasPapers = foldersOfPeople.includes(folder.id)
  const known = new Map<string, Known[]>()
  const holders = new Map<string, Known>()
  const papersIn = (numbers: Known['numbers']) => [...numbers].filter(([id, text]) => hasPapers && papers.includes(id) && isWhole(text))
  const keep = (entry: Known) => {
    const name = nameKey(entry.name)
    for (const paper of papersIn(entry.numbers)) holders.set(paper.join(), entry)
    const alike = known.get(name)
    if (alike) alike.push(entry)
    else if (name) known.set(name, [entry])
  }
  const nameIn = (cells: Cells) => cellText(cells.find(([field]) => field.id === nameField?.id)?.[1] ?? null)

  if (nameField) {
    const rows = await db.rows<{ id: RecordId; name: string | null; texts: Record<string, string> | null }>(
      `select id, coalesce(attributes -> 'customFields' ->> $3, name) as name,
         (select jsonb_object_agg(key, value) from jsonb_each_text(attributes -> 'customFields') where key = any($4::text[])) as texts
       from ${folder.table.name} where owner_business_id = $1 and deleted_at is null and ${isOfFolder(folder.table, '$2')} order by id`,
      [folder.ownerBusinessId, folder.id, fieldId(nameField), ownNumbers],
    )
    for (const { id, name, texts } of rows) keep({ id, name: name ?? '', numbers: numbersIn(Object.entries(texts ?? {})) })
  }

  return {
    find(cells) {
      const alike = known.get(nameKey(nameIn(cells))) ?? []
      const numbers = numbersOf(cells)
      const meant = alike.find((each) => isSame(each.numbers, numbers, namedOnce.includes(folder.id)))
      return alike.length ? { id: (meant ?? alike[0]).id, isMeant: Boolean(meant) } : undefined
    },
    holder(cells) {
      const found = papersIn(numbersOf(cells)).find((paper) => holders.has(paper.join()))
      return found && { ...holders.get(found.join())!, paper: found[0] }
    },
    add: (cells, id) => keep({ id, name: nameIn(cells), numbers: numbersOf(cells) }),
    keysOf(cells) {
      const [name, numbers] = [nameKey(nameIn(cells)), numbersOf(cells)]
      const keys = [...[...numbers].map((number) => [name, ...number]), ...papersIn(numbers)].map((key) => key.join())
      // A shop has many things of one name, and tells them by their codes.
      return namedOnce.includes(folder.id) && !numbers.has('code') ? [name, ...keys] : keys
    },
  }
}

const nameKey = (name: Parameters<typeof cellText>[0] = null) => cellText(name).toLowerCase()

/** "111111111111" stands for none, and of "XXXX XXXX 1234" several people may have the end. */
const isWhole = (text: string) => /(\d\D*){10}|^[a-z]{5}\d{4}[a-z]$/.test(text) && !/^(.)\1*$/.test(text)

const numbersOf = (cells: Cells) => numbersIn(cells.map(([field, cell]) => [fieldId(field), cellText(cell)]))

/** However they are written: "+91 98000 00001" and 9800000001, "1234 5678 9012" and 123456789012. */
const numbersIn = (texts: [string, string][]) =>
  new Map(
    texts
      .filter(([id, text]) => ownNumbers.includes(id) && isNumber(id, text))
      .map(([id, text]) => [
        id,
        text
          .toLowerCase()
          .replace(/[^a-z0-9@]/g, '')
          .slice(id === 'mobile' ? -10 : 0),
      ]),
  )

/** "NA" is none, and neither are "000" and "Applied on 01/04/2026". Only the code of a thing may look like these. */
const isNumber = (id: string, text: string) => (id === 'code' ? /\d/.test(text) : /[1-9@]/.test(text.replace(writtenDay, '')))

const writtenDay = /\b\d\d?([-/.])\d\d?\1(\d{4}|\d\d)\b/g

function isSame(one: Known['numbers'], other: Known['numbers'], isNamedOnce: boolean): boolean {
  const both = [...one.keys()].filter((id) => other.has(id))
  const papers = both.filter((id) => !addresses.includes(id))
  const telling = papers.length ? papers : both
  return telling.length ? telling.some((id) => one.get(id) === other.get(id)) : isNamedOnce
}
