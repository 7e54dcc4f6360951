import type { Firm } from 'server/txns/firm'

export interface WantedStay {
  employeeId: number
  customerId: number
  locationCode: string
  from: string
  to: string
}

export interface Stay {
  first: string
  last: string
  minutesAway: number
  timesAway: number
}

/** How long people were at their sites, by their positions. Nothing is known where no positions are recorded. */
export async function staysAtSites(_firm: Firm, wanted: WantedStay[]): Promise<(Stay | undefined)[]> {
  return wanted.map(() => undefined)
}
