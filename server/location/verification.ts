/**
 * Photos by which guards prove where they are. The server alone says who it was, when, and whether the position fits his duty;
 * what a phone posts about that does not count.
 */
import type { RecordOf } from 'core/brxl/records'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { pauseRefusal } from 'core/utils/vyx-utility/verification-pause'
import { isAdmin } from 'server/accounts/sessions'
import type { StoredRecord } from 'server/records/stored-record'
import { Refusal } from 'server/refusal'
import { type Firm, firmOf } from 'server/txns/firm'
import type { TxnRun } from 'server/txns/txn-run'
import { isAtSite } from './at-site'
import { type Duty, dutiesOn } from './duties'
import { type ClientLocation, sitesOf } from './sites'

type Values = Record<string, unknown>

interface Position {
  latitude: number
  longitude: number
  accuracy?: number
}

/** Leaves the photo and the position of what was posted. */
export async function readCapture({ db, session, input }: TxnRun): Promise<Values> {
  const { photo, location } = valuesOf(input)
  const [picture, ...others] = [photo ?? []].flat().map(Number)
  const [own] = await db.rows('select id from applications.files where media_id = $1 and uploaded_by = $2', [picture || 0, session.userId])
  if (!own || others.length || !isPosition(location)) throw new Refusal(422, 'A photo and a position are needed.')
  return { attributes: { customFields: { photo: [picture], location } } }
}

function isPosition(value: unknown): value is Position {
  const { latitude, longitude } = (value ?? {}) as Position
  return Number.isFinite(latitude) && Number.isFinite(longitude) && Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180
}

/** The same, at most once in half an hour. */
export async function readVerification(txn: TxnRun): Promise<Values> {
  const { db, session, folder } = txn
  // Two that arrive together wait for each other.
  await db.rows('select id from applications.docs where id = $1 for update', [session.userId])
  const [last] = await db.rows<{ at: Date }>(
    `select txn_date as at from applications.docs
     where owner_business_id = $1 and type = $2 and created_by = $3 and deleted_at is null and txn_date > now() - interval '1 hour'
     order by txn_date desc limit 1`,
    [folder.ownerBusinessId, folder.id, session.userId],
  )
  const refusal = pauseRefusal(last?.at.toISOString(), Date.now())
  if (refusal) throw new Refusal(422, refusal)
  return readCapture(txn)
}

export async function judgeVerification(txn: TxnRun): Promise<StoredRecord[]> {
  const firm = firmOf(txn)
  const [record] = txn.records
  const employeeId = txn.session.userId
  const verdict = await verdictOf(firm, employeeId, valuesOf(record))
  await firm.edit('AV', [record as RecordOf<'AV'>], { ...verdict, employeeId: [employeeId], timestamp: new Date().toISOString() })
  return txn.records
}

/** An administrator of the firm who names the site approves. After a change of anybody else the position decides anew. */
export async function judgeAnew(txn: TxnRun): Promise<StoredRecord[]> {
  const firm = firmOf(txn)
  const mayApprove = isAdmin(txn.session) && !txn.folder.args.shared
  for (const record of txn.records) {
    const values = valuesOf(record as RecordOf<'AV'>)
    const isNamed = idOf(values.customerId) !== undefined && Boolean(values.locationCode)
    const verdict = mayApprove
      ? isNamed && { avStatus: 'approved' }
      : await verdictOf(firm, idOf(values.employeeId) ?? 0, values, new Date(String(values.timestamp ?? record.txnDate)))
    if (verdict) await firm.edit('AV', [record as RecordOf<'AV'>], verdict)
  }
  return txn.records
}

/** Names the customer on whose site the photo was taken. Without a drawn area it is that of the only duty of the day. */
export async function nameCustomer(txn: TxnRun): Promise<StoredRecord[]> {
  const firm = firmOf(txn)
  const [record] = txn.records
  const now = new Date()
  const duties = await dutiesOn(firm, now, [txn.session.userId])
  const sites = await sitesOfDuties(firm, duties)
  const isDrawn = duties.some((duty) => siteOf(duty, sites)?.location)
  const duty = dutyAt(duties, sites, valuesOf(record).location as Position, now) ?? (isDrawn || duties.length !== 1 ? undefined : duties[0])
  if (duty) await firm.edit('photoevidence', [record as RecordOf<'photoevidence'>], { customer: [duty.customerId] })
  return txn.records
}

async function verdictOf(firm: Firm, employeeId: number, { location }: Values, moment = new Date()): Promise<Values> {
  const duties = await dutiesOn(firm, moment, [employeeId])
  const duty = dutyAt(duties, await sitesOfDuties(firm, duties), location as Position, moment)
  if (!duty) return { avStatus: 'applied', customerId: [], locationCode: null, shiftCode: null }
  const { customerId, locationCode, shiftCode } = duty
  return { avStatus: 'approved', customerId: [customerId], locationCode, shiftCode }
}

/** Of the duties at this place the one that runs, else the next one, else the last one. */
function dutyAt(duties: Duty[], sites: ClientLocation[], position: Position, moment: Date): Duty | undefined {
  const here = duties.filter((duty) => isAtSite(siteOf(duty, sites), position)).sort((a, b) => a.from.getTime() - b.from.getTime())
  return here.find(({ to }) => to > moment) ?? here.at(-1)
}

function sitesOfDuties(firm: Firm, duties: Duty[]): Promise<ClientLocation[]> {
  const customers = duties.map(({ customerId }) => customerId)
  return customers.length ? sitesOf(firm, customers) : Promise.resolve([])
}

const siteOf = ({ customerId, locationCode }: Duty, sites: ClientLocation[]) =>
  sites.find((site) => site.partnerId === customerId && site.locationCode === locationCode)
