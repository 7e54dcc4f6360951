/** Times of day in minutes on a grid of half hours, and the hours between them. */
import { assertListable, type DateLike, type DateRange, oneDayInMS, timeOf, wholeNumber } from 'core/utils/vyx-utility/date-values'
import { businessDate, clockAhead } from './business-clock'
import type { Select } from './records'
import { getObjectValue, isSet, roundToHundredths } from './stored-values'

export const timeSlotInterval = 30
/** Start of the last slot of the day, 23:30. */
export const maxTimeSlot = 23 * 60 + timeSlotInterval * (60 / timeSlotInterval - 1)

const minutesInDay = 24 * 60

type Time = string | number | null | undefined
type ShiftTimes = { inTime?: Select; outTime?: Select }

/** The slots of one business day that a range covers. */
interface DayMinutes {
  dt: Date
  dtString: string
  minsList: number[]
}

/** A stored time of day as minutes: 480 for "0480". Midnight where there is none. */
export const minutesOf = (time: Select | undefined): number => Number(getObjectValue(time)) || 0

export function fullDaySlots(): number[] {
  return slotsFrom(0, minutesInDay)
}

/** An out time that is not later than the in time lies on the next day, so equal times span 24 hours. */
export function getHrsFromTimeSlot(inTime: Time, outTime: Time): number {
  return roundToHundredths(spanInMinutes(inTime, outTime) / 60)
}

/** The starts of all half hours from the in time on, then the minutes that are left over. */
export function getMinsListFromTimeSlot(inTime: Time, outTime: Time): number[] {
  return slotsFrom(wholeNumber(inTime), spanInMinutes(inTime, outTime))
}

function spanInMinutes(inTime: Time, outTime: Time): number {
  const span = wholeNumber(outTime) - wholeNumber(inTime)
  if (Number.isNaN(span)) return 0
  return span > 0 ? span : span + minutesInDay
}

function slotsFrom(start: number, span: number): number[] {
  if (span === 0) return []
  if (span < timeSlotInterval) return [start]
  const slots = Array.from({ length: Math.floor(span / timeSlotInterval) }, (_, at) => (start + at * timeSlotInterval) % minutesInDay)
  const remainder = span % timeSlotInterval
  return remainder ? [...slots, remainder] : slots
}

/** The slots that date-time ranges block, day by day. Both ends are widened to half hours. */
export function getDatesWithMinsListFromRange(ranges: DateRange | DateRange[] | null | undefined, timezone: string): DayMinutes[] {
  const ahead = clockAhead(timezone)
  return [ranges ?? []].flat().flatMap((range) => daysOfRange(range, ahead))
}

function daysOfRange({ min, max }: DateRange, ahead: number): DayMinutes[] {
  if (!min || !max || timeOf(min) > timeOf(max)) return []
  const first = businessDate(min, ahead)
  const last = businessDate(max, ahead)
  const start = clockTime(min, ahead)
  const end = clockTime(max, ahead)
  const endMinute = end.minute < 30 ? 30 : 59

  const day = (date: number, from: number, to: number): DayMinutes => {
    const dt = new Date(date - ahead)
    return { dt, dtString: dt.toISOString(), minsList: getMinsListFromTimeSlot(from, to) }
  }
  if (first === last) return [day(first, start.hour * 60 + (start.minute < 30 ? 0 : 30), end.hour * 60 + endMinute + timeSlotInterval)]

  assertListable((last - first) / oneDayInMS)
  const days = [day(first, start.hour * 60, 0)]
  for (let date = first + oneDayInMS; date < last; date += oneDayInMS) days.push(day(date, 0, 0))
  days.push(day(last, 0, end.hour < 23 ? (end.hour + 1) * 60 + timeSlotInterval : 0))
  return days
}

function clockTime(instant: DateLike, ahead: number): { hour: number; minute: number } {
  const clock = new Date(timeOf(instant) + ahead)
  return { hour: clock.getUTCHours(), minute: clock.getUTCMinutes() }
}

/** Missing input times are those of the shift. The in time is compared on the day on which the shift begins. */
export function isAllocationInShiftTime(shift: ShiftTimes | null | undefined, input: ShiftTimes | null | undefined): boolean {
  if (!shift?.inTime || !shift.outTime || !input) return false
  const [shiftIn, shiftOut] = spanOf(shift.inTime, shift.outTime)
  const [inputIn, inputOut] = spanOf(
    isSet(input.inTime) ? input.inTime : shift.inTime,
    isSet(input.outTime) ? input.outTime : shift.outTime,
  )
  return inputIn >= shiftIn && inputOut <= shiftOut
}

function spanOf(inTime: Select, outTime: Select): [number, number] {
  const start = wholeNumber(getObjectValue(inTime))
  const end = wholeNumber(getObjectValue(outTime))
  return [start, end > start ? end : end + minutesInDay]
}

/** Times that give these hours within a shift. Working hours stand at the end of the shift, overtime follows it. */
export function getInAndOutTimeForShift(shift: ShiftTimes, workingHrs: number, overtimeHrs: number): { inTime: string; outTime: string } {
  const shiftIn = getObjectValue(shift.inTime)
  const shiftOut = getObjectValue(shift.outTime)
  const missing = Math.max(toMinutes(getHrsFromTimeSlot(shiftIn, shiftOut)) - toMinutes(workingHrs), 0)
  return {
    inTime: toTimeSlot(wholeNumber(shiftIn) + missing),
    outTime: toTimeSlot(wholeNumber(shiftOut) + toMinutes(overtimeHrs)),
  }
}

/** To the nearest minute: 8.33 hours are 500 minutes. */
function toMinutes(hours: number): number {
  return Math.round(hours * 60)
}

function toTimeSlot(minutes: number): string {
  return normalizeShiftTime(String(minutes % minutesInDay))
}

export function normalizeShiftTime(time: string): string {
  return String(time).padStart(4, '0')
}

export function minsToHrs(minutes: number): { hrs: number; mins: number } {
  return { hrs: Math.floor(minutes / 60), mins: minutes % 60 }
}
