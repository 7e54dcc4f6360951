/** Reports whose rows the server computes itself. They have no columns: their own page lays them out. */
import type { Session } from 'server/accounts/sessions'
import type { Cell } from 'server/documents'
import type { Firm } from 'server/txns/firm'
import { attendanceVerifications } from './attendance-verifications'
import { gpsAttendance } from './gps-attendance'

/** A business day: its begin, and that of the next one. */
export interface Day {
  start: string
  end: string
}

export interface ReportSource<Answer = any> {
  /** Refuses whoever may see nothing of it. */
  read(firm: Firm, session: Session, day: Day): Promise<Answer>
  /** What a customer sees of the firms that share their attendance with him. Without it he has no such report. */
  readForBuyer?(firm: Firm, customerId: number, day: Day): Promise<Answer>
  /** The same data as one table with its titles. */
  table(answer: Answer): Cell[][]
}

/** By the `dataSource` of a definition. */
export const reportSources: Record<string, ReportSource> = { avReport: attendanceVerifications, gps_attendance: gpsAttendance }
