/** Lets only so many pieces of work run at a time. The others wait for their turn. */
export function atMost(count: number): <Result>(work: () => Promise<Result>) => Promise<Result> {
  let free = count
  const waiting: (() => void)[] = []
  return async (work) => {
    if (free > 0) free--
    else await new Promise<void>((begin) => waiting.push(begin))
    try {
      return await work()
    } finally {
      const next = waiting.shift()
      if (next) next()
      else free++
    }
  }
}

/** Lets only one piece of work of each kind run at a time. */
export function oneOfEach<Kind>(): <Result>(kind: Kind, work: () => Promise<Result>) => Promise<Result> {
  const last = new Map<Kind, Promise<unknown>>()
  return (kind, work) => {
    const own = (last.get(kind) ?? Promise.resolve()).then(work)
    const end: Promise<unknown> = own.catch(() => {}).then(() => last.get(kind) === end && last.delete(kind))
    last.set(kind, end)
    return own
  }
}

/** Who asks for some work, and in which firm. */
export interface Asker {
  userId: number
  businessId?: number
}

/** Lets each firm do one piece of work at a time, in which each of its people has one: many of his keep no colleague waiting. */
export function fairTurns(): <Result>(asker: Asker, work: () => Promise<Result>) => Promise<Result> {
  const [ofPerson, ofFirm] = [oneOfEach<number>(), oneOfEach<number | undefined>()]
  return ({ userId, businessId }, work) => ofPerson(userId, () => ofFirm(businessId, work))
}
