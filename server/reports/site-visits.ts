/** Who visited which customers on a day, by the site visit reports that he made. */
import type { RecordOf } from 'core/brxl/records'
import { formatBusinessDate } from 'core/utils/vyx-template'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { firstPicked, idOf, personName, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { SiteVisits } from 'core/utils/vyx-utility/team-answers'
import { businessOf, type Session, seesTeam } from 'server/accounts/sessions'
import { idIn } from 'server/body'
import { startOfDay } from 'server/records/dates'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { type Firm, rule } from 'server/txns/firm'

/**
 * Counts the site visit reports of one day by member and customer. The request's day and choice of
 * members are settled first; then the day's reports are found together and grouped by who created
 * them. With a choice, the chosen employees are looked up in those groups; without one, the groups
 * themselves say who is listed.
 */
type Member = Pick<RecordOf<'employees'>, 'id' | 'name' | 'attributes'>
type Visit = RecordOf<'SVR'>

export async function readSiteVisits(system: System, session: Session, { date, teamIds }: Record<string, unknown>): Promise<SiteVisits[]> {
  if (!seesTeam(session)) throw new Refusal(403, 'You may not see site visits.')
  const day = startOfDay(date || new Date(), session.timezone)
  if (!day) throw new Refusal(422, 'Please choose a day.')
  // One id, a list or nothing becomes a list: 5 gives [5], a missing value gives [].
  const chosen = await employeeIds(system, session, [teamIds ?? []].flat())
  return system.inFirm(businessOf(session), (firm) => countVisits(firm, formatBusinessDate(day, 'yyyy-MM-dd', firm.timezone), chosen), {
    createdBy: session.userId,
  })
}

/** Chosen members appear without a visit too. */
async function countVisits(firm: Firm, day: string, chosen: number[]): Promise<SiteVisits[]> {
  // Midnight of the next day no longer counts, so no report falls on two days.
  const visits = await firm.find('SVR', rule`txnDate >= date(${day}) and txnDate < date(${day}) + interval("1 days")`)
  const byMember = grouped(visits, ({ createdBy }) => idOf(createdBy))
  // Each group's first report supplies its member; reports without a creator add nobody.
  const members: Member[] = chosen.length
    ? await firm.find('employees', rule`id containedIn ${chosen}`)
    : [...byMember.values()].flatMap(([{ createdBy }]) => createdBy ?? [])
  return members
    .map((member) => visitsOf(member, byMember.get(member.id) ?? []))
    .sort((one, other) => one.name.localeCompare(other.name, 'en'))
}

function visitsOf(member: Member, visits: Visit[]): SiteVisits {
  // Visits to A, B and B give B 2, A 1 and a total of 3. Visits without a customer share one entry
  // with an empty name and still count in the total.
  const byCustomer = grouped(visits, (visit) => idOf(valuesOf(visit).customerId))
  const customer = [...byCustomer.values()].map((ofCustomer) => ({
    name: firstPicked(valuesOf(ofCustomer[0]).customerId)?.name ?? '',
    count: ofCustomer.length,
  }))
  return {
    name: personName(member),
    total: visits.length,
    customer: customer.sort((one, other) => other.count - one.count),
  }
}

/** Members are picked among the employees. Older saved reports name their contacts. */
async function employeeIds({ db }: System, session: Session, picked: unknown[]): Promise<number[]> {
  const ids = picked.map((member) => idIn(idOf(member))).filter((id) => id !== undefined)
  // An empty list means no choice to `countVisits`, which then lists whoever made visits.
  if (!ids.length) return []
  const contacts = await db.rows<{ id: number; userId: number }>(
    `select id, vyx_number(attributes ->> 'userId')::bigint as "userId" from applications.addressbook
     where owner_business_id = $1 and type = 'team' and id = any($2::bigint[]) and attributes ->> 'userId' is not null`,
    [businessOf(session), ids],
  )
  const users = new Map(contacts.map(({ id, userId }) => [id, userId]))
  // If contact 7 holds user 42, a picked 7 becomes 42; an id without such a contact stays as it
  // is.
  return ids.map((id) => users.get(id) ?? id)
}
