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

/** What people read about a fault that is not theirs. */
export const ourFault = 'Something went wrong on our side. Please try again.'

/** Of a request whose shape no client of ours sends. */
export const unreadable = () => new Refusal(400, 'This request cannot be read.')
