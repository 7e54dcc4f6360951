import { Refusal } from 'server/refusal'

/** The database is gone, starts or hangs. Whoever was saving has no answer: it may be stored. */
export class DatabaseAway extends Refusal {
  constructor({ message, code }: { message: string; code?: string }) {
    super(503, 'The database does not answer. Please try again in a moment.')
    this.cause = message || code
  }
}
