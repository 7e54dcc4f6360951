import { vyxUtility } from 'core/utils/vyx-utility'

/** The present day or moment as ISO text. Reports use it, and forms that date a record before it is sent will. */

/** Today by the calendar of the device, as it begins on the business clock. */
export const getCurrentDate = (timezone?: string) => vyxUtility.setDateToBusinessTimezone(new Date(), timezone, true).toISOString()

/** What the device's clock shows, read as a time of the business clock. */
export const getCurrentDateTime = (timezone?: string) => vyxUtility.setDateToBusinessTimezone(new Date(), timezone).toISOString()

/** A chosen day, to remember. Today is none: an app stays open for days, and tomorrow it would be yesterday. */
export const rememberedDay = (date: string | undefined, timezone?: string) =>
  date && Date.parse(date) !== Date.parse(getCurrentDateTimeInBusinessTimezone(timezone, true)) ? date : undefined

/** This moment; snapped, the beginning of the day that the business counts. */
export function getCurrentDateTimeInBusinessTimezone(timezone?: string, snap = false): string {
  const shown = vyxUtility.translateDateToBusinessTimezone(new Date(), timezone, snap)
  return vyxUtility.setDateToBusinessTimezone(shown, timezone).toISOString()
}
