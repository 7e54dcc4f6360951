import { Refusal } from 'server/refusal'

/** The run must end at once: somebody else goes on with it. */
export class RunLost extends Refusal {
  constructor() {
    super(422, 'Another server has taken over this work.')
  }
}
