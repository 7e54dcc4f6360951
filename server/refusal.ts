/** Something the caller may not or cannot do; the message is for the user. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
    this.name = 'Refusal'
  }
}

/** More people have come than can be served at once. Nothing is wrong, so the log says nothing. */
export class Busy extends Refusal {
  constructor() {
    super(503, 'Please try again in a moment.')
  }
}

/** For the log: a refusal for an outer reason says it, a fault where it happened. */
export const logged = (error: Error) => (error instanceof Refusal ? [error.message, error.cause].filter(Boolean).join(' ') : error.stack)

/** What people read about a fault that is not theirs. */
export const ourFault = 'Something went wrong on our side. Please try again.'

/** Of a request whose shape no client of ours sends. */
export const unreadable = () => new Refusal(400, 'This request cannot be read.')
