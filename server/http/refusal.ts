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

/** Of a request whose shape no client of ours sends. */
export const unreadable = () => new Refusal(400, 'This request cannot be read.')
