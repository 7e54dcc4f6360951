import { vyxUtility } from 'core/utils/vyx-utility'

/** A business timezone such as "+05:30" as PostgreSQL takes it, which counts plain offsets westwards. */
export function zoneSetting(timezone: string): string {
  const offset = vyxUtility.timezoneToOffset(timezone, new Date().getTimezoneOffset())
  const [hours, minutes] = [Math.trunc(Math.abs(offset) / 60), Math.abs(offset) % 60].map((part) => String(part).padStart(2, '0'))
  const time = `${hours}:${minutes}`
  return offset > 0 ? `<-${time}>+${time}` : `<+${time}>-${time}`
}
