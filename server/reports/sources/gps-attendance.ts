/** Who worked at each site on a day, shift by shift, and what proves it. A guard finds himself only. */
import type { RecordOf } from 'core/brxl/records'
import { getShiftItem } from 'core/utils/vyx-payroll-engine/customer-shifts'
import { minutesOf } from 'core/utils/vyx-payroll-engine/time-slots'
import { vyxUtility } from 'core/utils/vyx-utility'
import { oneDayInMS } from 'core/utils/vyx-utility/date-values'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { idOf, personName, valuesOf } from 'core/utils/vyx-utility/record-values'
import { seesTeam } from 'server/accounts/sessions'
import type { Cell } from 'server/documents'
import { type AllocationDuty, dutiesOf, readDeployment } from 'server/payroll'
import { Refusal } from 'server/refusal'
import type { Firm } from 'server/txns/firm'
import { chosenText } from '../chosen-text'
import type { Day, ReportSource } from '.'
import { madeAround, timeOf } from './attendance-verifications'
import { type Stay, staysAtSites } from './stays'

/**
 * Builds one day's attendance by customer, site, shift and guard from the planned duties of the
 * month. Each planned shift is matched with the approved verifications at its site and with the
 * guard's stay there, and both go into one entry per shift. The blocks are then grouped from the
 * same shift objects, which serve as keys to their entries. Staff and buyers share this path; a
 * buyer's entries are cut down before they enter the blocks.
 */
interface CustomerBlock {
  customerName: string
  arData: LocationBlock[]
}

interface LocationBlock {
  locationCode: string
  header: ShiftBlock[]
  /** By shift and employee. */
  data: Record<string, Record<string, GuardEntry>>
}

interface ShiftBlock {
  shiftBlock: string
  inTime: string
  outTime: string
  actualQty: number
  contractQty: number
}

interface GuardEntry {
  employeeName: string
  attendanceStatus: string
  starttime?: string
  endtime?: string
  breaktime?: string
  countbreak?: number
  submitAV: number
  avStartTime?: string
  avEndTime?: string
}

interface Span {
  from: string
  to: string
}

/** Somebody's shift at a site on that day. Its hours may be his own. */
interface Shift extends Span {
  employeeId: number
  employeeName: string
  customerId: number
  customerName: string
  locationCode: string
  shiftCode: string
  /** Of the site's shift. */
  hours: Span
  code: string
  allocation: AllocationDuty
}

export const gpsAttendance: ReportSource<CustomerBlock[]> = {
  async read(firm, session, day) {
    const isOffice = seesTeam(session)
    if (!isOffice && !session.groups.includes('guards')) throw new Refusal(403, 'You may not see GPS Attendance.')
    // No list means all employees. A guard without an employee id gets a list with 0, since
    // leaving the list out would show him everybody.
    return blocksOf(firm, day, await shiftsOn(firm, day, isOffice ? undefined : [session.env.employeeId ?? 0]))
  },
  /** His sites, and of each guard the name, the status and whether something proves it. */
  async readForBuyer(firm, customerId, day) {
    const shifts = (await shiftsOn(firm, day)).filter((shift) => shift.customerId === customerId)
    // The asterisk marks a presence that nothing proves, and the buyer gets the bare code. Three
    // proofs become 1, and the times are left out.
    const forBuyer = ({ employeeName, attendanceStatus, submitAV }: GuardEntry): GuardEntry => ({
      employeeName,
      attendanceStatus: attendanceStatus.replace('*', ''),
      submitAV: Math.min(submitAV, 1),
    })
    return blocksOf(firm, day, shifts, forBuyer)
  },
  table(customers) {
    const titles = [
      'Customer',
      'Location Code',
      'Shift Code',
      'Employee',
      'Status',
      'Start Time',
      'End Time',
      'Breaks Time',
      'Break Counts',
      'AV',
    ]
    // One row for each guard of a shift; the cells must keep the order of the titles. Missing
    // times and breaks become empty cells.
    const rows = customers.flatMap(({ customerName, arData }) =>
      arData.flatMap(({ locationCode, data }) =>
        Object.entries(data).flatMap(([shiftCode, guards]) =>
          Object.values(guards).map((guard): Cell[] => [
            customerName,
            locationCode,
            shiftCode,
            guard.employeeName,
            guard.attendanceStatus,
            guard.starttime ? new Date(guard.starttime) : null,
            guard.endtime ? new Date(guard.endtime) : null,
            guard.breaktime ?? null,
            guard.countbreak ?? null,
            guard.submitAV,
          ]),
        ),
      ),
    )
    return [titles.map((value) => ({ value, bold: true })), ...rows]
  },
}

async function blocksOf(firm: Firm, day: Day, shifts: Shift[], shown = (entry: GuardEntry): GuardEntry => entry): Promise<CustomerBlock[]> {
  const proofs = await proofsOf(firm, day, shifts)
  const stays = await staysAtSites(firm, shifts)
  // Stays are matched to shifts by position, so the list of shifts must keep its order between the
  // two calls. The map goes by the identity of the shift object: a copied shift would not find its
  // entry.
  const entries = new Map(shifts.map((shift, at) => [shift, shown(entryOf(shift, proofs(shift), stays[at]))]))
  return [...grouped(shifts, ({ customerId }) => customerId).values()].map((ofCustomer) => ({
    customerName: ofCustomer[0].customerName,
    arData: [...grouped(ofCustomer, ({ locationCode }) => locationCode).values()].map((ofSite) => siteBlock(ofSite, entries)),
  }))
}

async function shiftsOn(firm: Firm, { start }: Day, employeeIds?: number[]): Promise<Shift[]> {
  // Month and year are those of the firm's own calendar. At five and a half hours ahead of UTC, 1
  // March begins at 18:30 UTC on 29 February in a leap year, and the UTC date would open the wrong
  // sheet.
  const shown = vyxUtility.translateDateToBusinessTimezone(new Date(start), firm.timezone)
  const deployment = await readDeployment(firm, { month: shown.getMonth() + 1, year: shown.getFullYear(), employeeIds })
  return dutiesOf(deployment).flatMap(({ employee, allocations }) =>
    allocations.flatMap((allocation): Shift[] => {
      const { sheet, contract, alcRow } = allocation
      // The day is found by its exact instant, so `start` must be the beginning of a day as the
      // sheet has it.
      const day = Object.values(sheet.days).find(({ dt }) => new Date(dt).toISOString() === start)
      // Days without an allocation are dropped here, and so are those without a contract or its
      // row; `contractedAt` relies on the contract being there.
      if (!day?.alcRecId || !contract || !alcRow) return []
      const shiftCode = String(day.alcShiftCode ?? '')
      const locationCode = chosenText(valuesOf(alcRow).locationCode)
      // The site's hours place the shift in the header, while the hours from the sheet, spread
      // into the object below, bound the proofs of this guard.
      const hours = getShiftItem(contract.customerRow, locationCode, shiftCode)
      return [
        {
          employeeId: employee.id,
          employeeName: personName(employee),
          customerId: contract.customerRow?.id ?? 0,
          customerName: String(contract.customerRow?.name ?? ''),
          locationCode,
          shiftCode,
          hours: spanOf(start, hours?.inTime, hours?.outTime),
          ...spanOf(start, day.alcInTime, day.alcOutTime),
          code: String(day.attType ?? ''),
          allocation,
        },
      ]
    }),
  )
}

/** An end that is not later than the begin lies on the next day. */
function spanOf(start: string, inTime: Parameters<typeof minutesOf>[0], outTime: typeof inTime): Span {
  const [begin, end] = [minutesOf(inTime), minutesOf(outTime)]
  const at = (minutes: number) => new Date(Date.parse(start) + minutes * 60_000).toISOString()
  // From 22:00 to 06:00 is minute 1320 to 360, so the end becomes 1800, which is 06:00 on the next
  // day. Equal times make a full 24 hours.
  return { from: at(begin), to: at(end <= begin ? end + 24 * 60 : end) }
}

/** The approved verifications of a shift at its site. */
async function proofsOf(firm: Firm, { start, end }: Day, shifts: Shift[]): Promise<(shift: Shift) => string[]> {
  // Reads the verifications once for all shifts; the returned function then only picks from them.
  // They are grouped without the shift code, because a proof may name another shift or none.
  const found = await firm.find('AV', `avStatus == "approved" and ${madeAround({ start, end })}`)
  const keyOf = (...place: (string | number | undefined)[]) => place.join('/')
  const known = grouped(found, (row) => {
    const { employeeId, customerId, locationCode } = valuesOf(row)
    return keyOf(idOf(employeeId), idOf(customerId), chosenText(locationCode))
  })
  // Tells whether a guard is also planned for the shift that a proof names, so that it is not
  // counted for both.
  const planned = new Set(
    shifts.map(({ employeeId, customerId, locationCode, shiftCode }) => keyOf(employeeId, customerId, locationCode, shiftCode)),
  )
  return (shift) => {
    const { employeeId, customerId, locationCode, to } = shift
    const place = keyOf(employeeId, customerId, locationCode)
    // A shift from 22:00 to 06:00 takes proofs from 06:00 today, as earlier ones belong to last
    // night, until the day ends. One from 08:00 to 16:00 takes them from the start of the day
    // until 16:00. Sorting puts the first and last proof at the ends, where `entryOf` takes them.
    return (known.get(place) ?? [])
      .filter((row) => !isOfOtherShift(row, shift))
      .map(timeOf)
      .filter((time) => time >= start && time >= dayBefore(to) && time < (to > end ? to : end))
      .sort()
  }

  /** Who works two shifts at a site proves each of them, also when the first began last night. */
  function isOfOtherShift(row: RecordOf<'AV'>, { employeeId, customerId, locationCode, shiftCode, allocation }: Shift): boolean {
    const named = chosenText(valuesOf(row).shiftCode)
    // A proof that names no shift counts for any shift of the guard at this site whose time fits.
    if (!named || named === shiftCode) return false
    const hours = getShiftItem(allocation.contract?.customerRow, locationCode, named)
    const lastNight = spanOf(dayBefore(start), hours?.inTime, hours?.outTime)
    // If the named shift ran from 22:00 to 06:00, a proof at 05:30 is last night's. One at 09:00
    // belongs to it only if the guard is planned for it today; otherwise it counts for the shift
    // at hand.
    return timeOf(row) < lastNight.to || planned.has(keyOf(employeeId, customerId, locationCode, named))
  }
}

/** Until then the same shift of last night runs, whose proofs are its own. */
const dayBefore = (time: string) => new Date(Date.parse(time) - oneDayInMS).toISOString()

function entryOf({ employeeName, code }: Shift, proofs: string[], stay: Stay | undefined): GuardEntry {
  // Either an approved verification or a stay at the site is enough. Only the code P gets the
  // asterisk; other codes pass unchanged.
  const isProved = proofs.length > 0 || stay !== undefined
  // The break is written as hours and minutes: 95 minutes away give 01:35. Without a stay, its
  // times and breaks remain undefined.
  return {
    employeeName,
    attendanceStatus: code === 'P' && !isProved ? `${code}*` : code,
    starttime: stay?.first,
    endtime: stay?.last,
    breaktime: stay && `${String(Math.floor(stay.minutesAway / 60)).padStart(2, '0')}:${String(stay.minutesAway % 60).padStart(2, '0')}`,
    countbreak: stay?.timesAway,
    submitAV: proofs.length,
    avStartTime: proofs[0],
    avEndTime: proofs.at(-1),
  }
}

function siteBlock(shifts: Shift[], entries: Map<Shift, GuardEntry>): LocationBlock {
  // Sorted by the site's hours and not the guard's own, so that somebody who starts early does not
  // move his shift forward. The given list keeps its order.
  const inOrder = shifts.toSorted((one, other) => one.hours.from.localeCompare(other.hours.from))
  const byCode = [...grouped(inOrder, ({ shiftCode }) => shiftCode)]
  // The actual quantity counts the code P whether or not it is proved, since the asterisk exists
  // only in the entries. Within a shift, entries are keyed by employee id, and an object lists
  // such whole numbers in ascending order.
  return {
    locationCode: shifts[0].locationCode,
    header: byCode.map(([shiftBlock, ofShift]) => ({
      shiftBlock,
      inTime: ofShift[0].hours.from,
      outTime: ofShift[0].hours.to,
      actualQty: ofShift.filter(({ code }) => code === 'P').length,
      contractQty: contractedAt(ofShift),
    })),
    data: Object.fromEntries(
      byCode.map(([code, ofShift]) => [code, Object.fromEntries(ofShift.map((shift) => [shift.employeeId, entries.get(shift)!]))]),
    ),
  }
}

function contractedAt(shifts: Shift[]): number {
  // Guards who share a contract object must not multiply its quantity: three guards under one
  // contract for 4 give 4, not 12. The list must not be empty, and its shifts must share site and
  // code, because the first one speaks for all.
  const contracts = new Set(shifts.map(({ allocation }) => allocation.contract!))
  const [{ locationCode, shiftCode }] = shifts
  return [...contracts]
    .flatMap(({ contractRow }) => valuesOf(contractRow).contractItems ?? [])
    .filter((item) => chosenText(item.locationCode) === locationCode && chosenText(item.shiftCode) === shiftCode)
    .reduce((sum, { qty = 0 }) => sum + qty, 0)
}
