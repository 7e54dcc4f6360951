import type { VyxDoctypes } from 'core/lib/vyx-doctypes'
import type { Session } from 'server/accounts/sessions'
import { isMedia } from './file-fields'
import type { Folder } from './folder'
import type { Place } from './places'
import { mayOnAll, ruleCondition } from './rights'

export interface ListedRows {
  /** They stand beside a jsonb value `env`, which `callerRights` gives. */
  conditions: string[]
  /** Whether the caller may view a row, as SQL. */
  mayView: () => string
  /** He finds every record, also those that he may not view. */
  mayList: boolean
  /** The rule that decides has no SQL form, so the rows that were asked for by id are tested. */
  oneByOne: boolean
}

/** Which records of a folder its caller finds, for lists and reports alike. Nothing where he may see none. */
export function listedRows(
  doctypes: VyxDoctypes,
  session: Session,
  folder: Folder,
  param: Place['param'],
  { areNamed = false } = {},
): ListedRows | undefined {
  const { args, id, ownerBusinessId, table } = folder
  const rule = folder.onlyOwnNumber ? false : ruleCondition(doctypes, args, id, 'view')
  const mayView = () => [rule === undefined ? 'null' : String(rule), ...ownNumberCondition(session, folder, param)].join(' or ')
  const conditions = [`owner_business_id = ${param(ownerBusinessId)}`, 'deleted_at is null']
  if (!table.ofContacts) conditions.push(`type = ${param(id)}`)
  if (isMedia(folder)) conditions.push(...papersOfOthers(doctypes, session, folder, param))

  const mayList = !folder.onlyOwnNumber && mayOnAll(doctypes, args, id, 'list')
  const oneByOne = !mayList && rule === undefined && areNamed
  if (!mayList && !oneByOne) {
    const condition = mayView()
    if (condition === 'false' || condition === 'null') return undefined
    conditions.push(`(${condition})`)
  }
  return { conditions, mayView, mayList, oneByOne }
}

/**
 * A condition in the caller's own words, asked only of rows that he may view, unless he sees in all rows what it reads. The database
 * tests what stands beside an "and" in any order, and a condition that fails on one salary alone tells how high it is.
 */
export function ofCaller({ mayView, mayList, oneByOne }: ListedRows, condition: string, readsHidden = false): string {
  const seesAll = !readsHidden && (mayList || oneByOne)
  return seesAll ? `(${condition})` : `(case when ${mayView()} then ${condition} end)`
}

/**
 * The conditions as one. The database unpacks a long record anew for each text that it looks at, which takes longer than the test
 * itself, so those that no index answers get it unpacked. They stay by themselves where they search through another folder.
 */
export function allOf(conditions: string[]): string {
  const reads = (condition: string) => condition.includes('attributes') && !/attributes @>| SELECT /.test(condition)
  const [reading, others] = [conditions.filter(reads), conditions.filter((condition) => !reads(condition))]
  if (!reading.length) return others.join(' and ')
  const unpacked = `(select attributes || '{}' as attributes offset 0) as unpacked`
  return [...others, `exists (select from ${unpacked} where ${reading.join(' and ')})`].join(' and ')
}

/** What rules may read of the caller, as the JSON text of `env`. */
export function callerRights({ args: { env, partnerEnv } }: Folder): string {
  return JSON.stringify({ employee: rightsOf(env), partner: rightsOf(partnerEnv) })
}

function rightsOf({ employeeId, id = employeeId, groups = [], role = [] }: NonNullable<Folder['args']['env']> = {}) {
  return { id, groups, role }
}

/**
 * Everybody in the team finds what lies in Media. Identity cards and police reports lie there as well, since applicants pick them from
 * it: these are for those who see something of the folder that names them, also when the applicant was deleted or has newer ones.
 */
function papersOfOthers(
  doctypes: VyxDoctypes,
  { userId }: Session,
  { args, row, ownerBusinessId }: Folder,
  param: Place['param'],
): string[] {
  const naming = [...new Set((row?.referencedBy ?? []).flatMap(({ doctypeId }) => doctypeId ?? []))]
  const closed = naming.filter((id) => ruleCondition(doctypes, args, id, 'view') === false && !mayOnAll(doctypes, args, id, 'list'))
  if (!closed.length) return []
  const [owner, folders] = [param(ownerBusinessId), param(closed)]
  const isNamedIn = (uses: string) => `exists (select from applications.${uses} as used
    where used.media_id = id and used.owner_business_id = ${owner} and used.doctype_id = any(${folders}::text[]))`
  return [`(created_by = ${param(userId)} or not (${isNamedIn('media_uses')} or ${isNamedIn('former_media_uses')}))`]
}

/** A person always sees the contacts that carry his own number, and an invitation to it is one of them. */
function ownNumberCondition({ verifiedMobile, env }: Session, { table }: Folder, param: Place['param']): string[] {
  if (!table.ofContacts || verifiedMobile === undefined) return []
  const country = param(String(env.loginCountryId))
  return [`(type = 'team' and attributes ->> 'mobile' = ${param(verifiedMobile)} and attributes ->> 'mobileCountryId' = ${country})`]
}
