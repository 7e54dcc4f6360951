/** Lists that an administrator puts in order. */
import { useServices } from 'app/services'
import { computed, onScopeDispose, shallowRef } from 'vue'

interface Placed {
  id?: string
  type?: string
  displayOrder?: number | null
}

/** By their places. An entry without one stands right after the one before which it is listed. */
export function inOrder<Entry extends Placed>(entries: Entry[]): Entry[] {
  let last = Number.NEGATIVE_INFINITY
  const placed = entries.map((entry) => ({ entry, place: (last = entry.displayOrder ?? last) }))
  return placed.sort((one, other) => one.place - other.place || 0).map(({ entry }) => entry)
}

/** Places count from 1, and no two are alike. Links may stand before all others, and a missing place is none. */
export function hasWrongPlaces(entries: Placed[]): boolean {
  const isLeadingLink = ({ type, displayOrder }: Placed) => type === 'link' && displayOrder! < 0
  const places = entries
    .filter((entry) => (entry.displayOrder ?? null) !== null && !isLeadingLink(entry))
    .map(({ displayOrder }) => displayOrder!)
  return places.some((place) => !Number.isInteger(place) || place < 1) || new Set(places).size < places.length
}

/** The new place of each entry whose place changes when they stand like this, counted from `first`. */
export function changedPlaces(entries: Placed[], first = 1): Record<string, number> {
  const places = entries.map(({ id, displayOrder }, index) => ({ id: id!, displayOrder, place: index + first }))
  return Object.fromEntries(places.filter(({ displayOrder, place }) => displayOrder !== place).map(({ id, place }) => [id, place]))
}

/** Between two taps on "Move up". */
const pause = 700

/**
 * The screen moves at once. Quick moves are written together, and a refused write puts the stored order back. `write` gets the
 * entries as they stand on the screen.
 */
export function useOrder<Entry extends Placed>(stored: () => Entry[], write: (entries: Entry[]) => Promise<unknown>) {
  const { dialogs } = useServices()
  const moved = shallowRef<string[]>()
  const shown = computed(() => {
    const places = new Map(moved.value?.map((id, place) => [id, place]))
    const placeOf = ({ id }: Entry) => places.get(id!) ?? places.size
    return places.size ? [...stored()].sort((one, other) => placeOf(one) - placeOf(other)) : stored()
  })
  let timer: ReturnType<typeof setTimeout> | undefined
  let writing: Promise<unknown> = Promise.resolve()
  onScopeDispose(() => timer && save())

  return { shown, move }

  function move({ id }: Entry, by: number) {
    const ids = shown.value.map((entry) => entry.id!)
    const from = ids.indexOf(id!)
    if (from + by < 0 || from + by >= ids.length) return
    ids.splice(from + by, 0, ...ids.splice(from, 1))
    moved.value = ids
    clearTimeout(timer)
    timer = setTimeout(save, pause)
  }

  /** One after another: each write says what differs from the last one. */
  function save() {
    clearTimeout(timer)
    timer = undefined
    const order = moved.value
    writing = writing.then(async () => {
      try {
        await write(shown.value)
      } catch (failure) {
        clearTimeout(timer)
        timer = moved.value = undefined
        await dialogs.showAlert(failure as Error)
      }
      if (moved.value === order) moved.value = undefined
    })
  }
}
