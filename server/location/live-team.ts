/**
 * Where everybody is at this moment. The office sees its tracked people and all sites. Who buys services sees his own sites at
 * each firm that shares its attendance with him, and a guard there while his shift lasts.
 */
import { type DateRange, oneDayInMS } from 'core/utils/vyx-utility/date-values'
import { grouped } from 'core/utils/vyx-utility/grouped'
import type { EmployeePoint, GuardPosition, LastFix } from 'core/utils/vyx-utility/team-answers'
import { partnerEnvOf } from 'server/accounts/environment'
import { businessOf, type Session, seesTeam } from 'server/accounts/sessions'
import { Refusal } from 'server/refusal'
import { entryOf, folderKey, profileKey } from 'server/settings/tree'
import type { System } from 'server/system'
import type { Firm } from 'server/txns/firm'
import { hasLeftSite } from './at-site'
import { type Duty, dutiesOn } from './duties'
import { type ClientLocation, sitesOf } from './sites'
import { dailyHours } from './tracked-hours'

interface LiveTeam {
  /** The people with these numbers, or everybody. */
  latest(session: Session, ids?: number[]): Promise<EmployeePoint[]>
  /** Those of the own customers for who may see them. */
  sites(session: Session, seesOwn?: boolean): Promise<ClientLocation[]>
  /** For each site, by its `uid`, the people whose duty names it. */
  latestAt(session: Session, uids: string[]): Promise<Record<number, GuardPosition>[]>
}

/** What changes seldom about a firm: its sites, who is tracked, and their shifts of the day. */
interface Team {
  sites: ClientLocation[]
  members: Member[]
}

interface Member {
  id: number
  contactId: number | null
  name: string
  gpsStatus: EmployeePoint['gpsStatus']
  duties: (Duty & { site?: ClientLocation })[]
}

/** What the caller may see of a firm. */
interface Sight {
  businessId: number
  /** Of a buyer: his own sites there. */
  sites?: ClientLocation[]
}

interface StoredFix extends Omit<LastFix, 'networkAvailability'> {
  employeeId: number
  accuracy: number | null
  online: boolean
}

const keptFor = 30_000
const oneWeek = 7 * oneDayInMS

const isBuyer = ({ env }: Session) => env.role.includes('buyer')

function refuseOthers(session: Session) {
  if (!seesTeam(session) && !isBuyer(session)) throw new Refusal(403, 'You may not see where people are.')
}

export function createLiveTeam(system: System): LiveTeam {
  const teams = new Map<number, { until: number; team: Promise<Team> }>()

  return {
    async latest(session, ids) {
      refuseOthers(session)
      const seen = await Promise.all((await sightsOf(session)).map((sight) => pointsIn(session, sight, ids)))
      return seen.flat()
    },
    async sites(session, seesOwn) {
      const sights = await sightsOf(session, seesOwn)
      return (await Promise.all(sights.map(async ({ businessId, sites }) => sites ?? (await teamOf(session, businessId)).sites))).flat()
    },
    async latestAt(session, uids) {
      refuseOthers(session)
      const sights = await sightsOf(session)
      const seen = (await Promise.all(sights.map((sight) => pointsIn(session, sight)))).flat()
      return uids.map((uid) =>
        Object.fromEntries(seen.filter(({ clientLocationUid }) => uid && clientLocationUid === uid).map(guardAtSite)),
      )
    },
  }

  async function sightsOf(session: Session, seesOwn = seesTeam(session)): Promise<Sight[]> {
    const suppliers = seesTeam(session) || isBuyer(session) ? await suppliersOf(session) : []
    const bought = await Promise.all(suppliers.map((supplier) => boughtSites(session, supplier)))
    return seesOwn ? [{ businessId: businessOf(session) }, ...bought] : bought
  }

  /** The firms whose attendance the caller's business has taken, and which share it still. */
  async function suppliersOf(session: Session) {
    const tree = await system.settings.treeOf(system.db, businessOf(session), session.settingsVersion)
    return Object.keys(tree.folders?.folder ?? {})
      .map(Number)
      .filter((id) => id !== session.businessId && entryOf(tree, folderKey(id, 'attendance'))?.enabled)
      .map((id) => ({ id, name: String(entryOf(tree, profileKey(id))?.name ?? '') }))
  }

  async function boughtSites(session: Session, supplier: { id: number; name: string }): Promise<Sight> {
    const partner = await partnerEnvOf(system.db, supplier.id, businessOf(session))
    const { sites } = await teamOf(session, supplier.id)
    const own = sites.filter(({ partnerId }) => partnerId === partner?.id)
    return { businessId: supplier.id, sites: own.map((site) => ({ ...site, partnerName: supplier.name })) }
  }

  async function pointsIn(session: Session, { businessId, sites }: Sight, ids?: number[]) {
    const { members } = await teamOf(session, businessId)
    const wanted = ids && new Set(ids)
    const chosen = wanted ? members.filter(({ id, contactId }) => wanted.has(id) || wanted.has(contactId ?? -1)) : members
    const fixes = await lastFixes(businessId)
    const now = Date.now()
    return chosen.flatMap((member) => {
      const duty = dutyAt(member.duties, now)
      const isOnDuty = duty !== undefined && duty.from.getTime() <= now && now < duty.to.getTime()
      const fix = fixes.get(member.id)
      if (!sites) return [pointOf(member, duty, isOnDuty, fix)]
      // A guard's way to work is no business of the customer.
      const isAtWork = isOnDuty && sites.some(({ uid }) => uid === duty.site?.uid)
      const atWork = fix && isAtWork && fix.time >= duty.from.getTime() ? fix : undefined
      const unsaid = { ...member, gpsStatus: [null, null, null, null] } satisfies Member
      return isAtWork ? [pointOf(unsaid, duty, true, atWork)] : []
    })
  }

  async function lastFixes(businessId: number): Promise<Map<number, StoredFix>> {
    const fixes = await system.db.rows<StoredFix>(
      `select employee_id as "employeeId", time, latitude, longitude, accuracy, online from applications.last_fixes
       where owner_business_id = $1 and time > $2`,
      [businessId, Date.now() - oneWeek],
    )
    return new Map(fixes.map((fix) => [fix.employeeId, fix]))
  }

  function teamOf({ userId }: Session, businessId: number): Promise<Team> {
    const known = teams.get(businessId)
    if (known && known.until > Date.now()) return known.team
    for (const [id, { until }] of teams) if (until <= Date.now()) teams.delete(id)
    const team = readTeam(system, businessId, userId)
    teams.set(businessId, { until: Date.now() + keptFor, team })
    team.catch(() => teams.delete(businessId))
    return team
  }
}

function readTeam(system: System, businessId: number, createdBy: number): Promise<Team> {
  const read = async (firm: Firm): Promise<Team> => {
    const people = await firm.db.rows<TrackedPerson>(peopleQuery, [businessId, new Date().toISOString()])
    const sites = await sitesOf(firm)
    const duties = grouped(people.length ? await dutiesOn(firm, new Date()) : [], ({ employeeId }) => employeeId)
    const withSite = (duty: Duty) => ({ ...duty, site: sites.find((site) => isPlaceOf(duty, site)) })
    const members = people.map(({ policy, hours, isOff, nextReminder, ...person }): Member => {
      const gpsStatus: Member['gpsStatus'] = [policy, reminderText(nextReminder), isOff ? false : null, dailyHours(hours, firm.timezone)]
      return { ...person, gpsStatus, duties: (duties.get(person.id) ?? []).map(withSite) }
    })
    return { sites, members }
  }
  return system.inFirm(businessId, read, { createdBy })
}

const isPlaceOf = ({ customerId, locationCode }: Duty, site: ClientLocation) =>
  site.partnerId === customerId && site.locationCode === locationCode

interface TrackedPerson extends Pick<Member, 'id' | 'contactId' | 'name'> {
  policy: string
  hours: DateRange[] | null
  isOff: boolean
  nextReminder: number | null
}

const peopleQuery = `
  select e.id, t.contact_id as "contactId", coalesce(e.attributes #>> '{customFields,employeeName}', e.name, '') as name,
    t.policy, t.hours, t.is_off as "isOff", (e.attributes ->> 'gpsNextReminder')::float8 as "nextReminder"
  from applications.docs e
  join applications.tracked_people t on t.employee_id = e.id
  join directory.users u on u.id = e.id and not u.disabled and u.closed_at is null
  where e.owner_business_id = $1 and e.type = 'employees' and e.deleted_at is null
    and coalesce(e.attributes #>> '{customFields,dateOfLeaving}', $2) >= left($2, 10)
  order by e.id`

const reminderText = (time: number | null) => (time && time > Date.now() ? new Date(time).toISOString() : null)

/** The shift that runs, else the next one, else the last one. */
function dutyAt(duties: Member['duties'], now: number) {
  const inOrder = duties.toSorted((a, b) => a.from.getTime() - b.from.getTime())
  return inOrder.find(({ to }) => to.getTime() > now) ?? inOrder.at(-1)
}

function pointOf(
  { id, name, gpsStatus }: Member,
  duty: Member['duties'][number] | undefined,
  isOnDuty: boolean,
  fix?: StoredFix,
): EmployeePoint {
  const isOff = gpsStatus[2] === false
  const location = fix && !isOff ? shownFix(fix) : null
  const site = duty?.site
  const inLocation = fix && location && site?.location ? !hasLeftSite(site, fix) : undefined
  return { id, name, clientLocationUid: site?.uid ?? '', withinShiftPeriod: isOnDuty, inLocation, location, gpsStatus }
}

const shownFix = ({ latitude, longitude, time, online }: StoredFix): LastFix => ({ latitude, longitude, time, networkAvailability: online })

const guardAtSite = ({ id, name, location, inLocation }: EmployeePoint): [number, GuardPosition] => [
  id,
  { ...location, employeeName: name, inLocation },
]
