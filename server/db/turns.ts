/**
 * The embedded database does one thing at a time. Whoever has kept it busy gives way to others, so that many long searches of one
 * person keep nobody else waiting for more than one of them.
 */
import { AsyncLocalStorage } from 'node:async_hooks'
import type { Asker } from 'server/at-most'

const asker = new AsyncLocalStorage<Asker>()

/** Whatever `work` asks of the database is for this person. */
export const askingFor = (who: Asker, work: () => void) => asker.run(who, work)

/** In milliseconds. Whoever has had less of the last seconds is no burden. */
const muchTime = 1000
const lately = 10_000

interface Waiting {
  who?: Asker
  begin: () => void
}

export function takeTurns(): <Result>(work: () => Promise<Result>) => Promise<Result> {
  const waiting: Waiting[] = []
  const [ofFirms, ofPeople] = [usedLately<number | undefined>(), usedLately<number>()]
  let isFree = true
  /** The last long work of somebody who is a burden, and when others had their last turn. */
  let long = { end: 0, took: 0 }
  let othersEnd = 0
  let pause: NodeJS.Timeout | undefined

  return async (work) => {
    const who = asker.getStore()
    await new Promise<void>((begin) => {
      waiting.push({ who, begin })
      beginNext()
    })
    const begun = performance.now()
    try {
      return await work()
    } finally {
      const end = performance.now()
      const took = end - begun
      if (who) {
        ofFirms.add(who.businessId, took)
        ofPeople.add(who.userId, took)
      }
      if (!isBurden(who)) othersEnd = end
      else if (end + took / 10 > long.end + long.took / 10) long = { end, took }
      isFree = true
      beginNext()
    }
  }

  function beginNext() {
    if (!isFree || !waiting.length) return
    const next = waiting.reduce((first, each) => (compare(each, first) < 0 ? each : first))
    // Others ask several things, one after the other, and the first of them may still be on its way.
    const rest = long.end + long.took / (othersEnd > long.end ? 10 : 100) - performance.now()
    if (isBurden(next.who) && rest > 0) {
      clearTimeout(pause)
      pause = setTimeout(beginNext, Math.ceil(rest))
      return
    }
    waiting.splice(waiting.indexOf(next), 1)
    isFree = false
    next.begin()
  }

  /** Of two firms the one that used less is first, and in a firm the person who did. Who came first is first among all others. */
  function compare({ who: one }: Waiting, { who: other }: Waiting): number {
    return burdenOfFirm(one) - burdenOfFirm(other) || burdenOfPerson(one) - burdenOfPerson(other)
  }

  function isBurden(who?: Asker): boolean {
    return burdenOfFirm(who) > 0 && burdenOfPerson(who) > 0
  }

  function burdenOfFirm(who?: Asker): number {
    return who ? ofFirms.burden(who.businessId) : 0
  }

  function burdenOfPerson(who?: Asker): number {
    return who ? ofPeople.burden(who.userId) : 0
  }
}

/** How long each has had the database in the last ten to twenty seconds. */
function usedLately<Key>() {
  let [present, before] = [new Map<Key, number>(), new Map<Key, number>()]
  let begun = performance.now()

  function forget() {
    const age = performance.now() - begun
    if (age < lately) return
    before = age < 2 * lately ? present : new Map()
    present = new Map()
    begun += age
  }

  return {
    add(key: Key, time: number) {
      forget()
      present.set(key, (present.get(key) ?? 0) + time)
    },
    burden(key: Key): number {
      forget()
      const used = (present.get(key) ?? 0) + (before.get(key) ?? 0)
      return used < muchTime ? 0 : used
    },
  }
}
