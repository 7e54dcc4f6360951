import type { Marker, MarkerCluster, MarkerClusterGroup, MarkerClusterSpiderfyEvent, Point, PopupOptions } from 'leaflet'
import type { Person } from './live-team'
import { element, type MapKit } from './map-kit'
import { type PinState, personPin } from './person-pin'

/** A person as far as his pin tells of him. */
export type PinnedPerson = Pick<Person, 'id' | 'name' | 'colour' | 'position' | 'isActive' | 'isAway' | 'site'>

export interface PeopleLayer<Pinned> {
  /** Draws what has changed since the last call. */
  show(people: Iterable<Pinned>, followed?: number): void
}

const onTop = 999_999
/** With more of them the numbers themselves would cover each other. */
const manyPeople = 100
/** Moving pins one by one is slower than taking all out and in again when more than this share of them moves. */
const manyMoves = 0.2

const mostInColumn = 8
/** Who is further away from the others has left them. In pixels. */
const fanReach = 45
/** The button for the list lies in the corner. */
const besideOpener: PopupOptions = { autoPanPaddingTopLeft: [64, 8] }

interface LayerOptions<Pinned> {
  /** Content of the pop-up. */
  describe(person: Pinned): HTMLElement
  /** Where there is room for names. */
  hasNames: boolean
}

/** Pins that would cover each other become a number. */
export function createPeopleLayer<Pinned extends PinnedPerson>(
  kit: MapKit,
  { describe, hasNames }: LayerOptions<Pinned>,
): PeopleLayer<Pinned> {
  const { L, map } = kit
  const pins = new Map<number, { person: Pinned; marker: Marker; isFollowed: boolean }>()
  const byMarker = new WeakMap<object, Pinned>()
  let followed: number | undefined
  let clusters: MarkerClusterGroup
  /** People who were covered by a number and stand one below the other since it was tapped. */
  let fan: MarkerClusterSpiderfyEvent | undefined

  return {
    show(shown, nowFollowed) {
      const people = [...shown]
      // The map may be there before its people, and only they tell whether it is crowded.
      if (!clusters && people.length === 0) return
      clusters ??= createClusters(people.length > manyPeople)
      followed = nowFollowed
      const gone = new Set(pins.keys())
      const added: Marker[] = []
      const moved: [Marker, Pinned][] = []
      const changed: Marker[] = []
      for (const person of people) {
        if (!person.position) continue
        gone.delete(person.id)
        const isFollowed = person.id === followed
        const known = pins.get(person.id)
        if (known?.person === person && known.isFollowed === isFollowed) continue
        const marker = known?.marker ?? L.marker(person.position).bindPopup(() => describe(pins.get(person.id)!.person), besideOpener)
        if (!known) added.push(marker)
        else if (!staysInFan(marker, person.position) && !marker.getLatLng().equals(person.position)) moved.push([marker, person])
        if (!known || lookOf(known.person) !== lookOf(person) || known.isFollowed !== isFollowed) {
          marker.setIcon(pinOf(person, isFollowed)).setZIndexOffset(isFollowed ? onTop : person.isAway ? 1000 : 0)
          if (known) changed.push(marker)
        }
        byMarker.set(marker, person)
        pins.set(person.id, { person, marker, isFollowed })
      }
      const left = [...gone].map((id) => pins.get(id)!.marker)
      for (const id of gone) pins.delete(id)
      clusters.removeLayers(left)
      move(moved)
      clusters.addLayers(added)
      if (changed.length > 0) clusters.refreshClusters(changed)
    },
  }

  function createClusters(isCrowded: boolean): MarkerClusterGroup {
    const group = kit.createClusters({
      maxClusterRadius: isCrowded ? 45 : 15,
      spiderfyDistanceMultiplier: 1.5,
      ...(hasNames && { spiderfyShapePositions: oneBelowAnother }),
      showCoverageOnHover: false,
      iconCreateFunction: clusterIcon,
    })
    group.on('spiderfied', (opened) => (fan = opened))
    // The library puts the pins back first.
    group.on('unspiderfied', (closed) => setTimeout(leaveFan, 0, closed))
    return group.addTo(map)
  }

  /** Phones wander, which would close the fan while somebody reads it. */
  function staysInFan(marker: Marker, position: NonNullable<Pinned['position']>): boolean {
    if (!fan?.markers.includes(marker)) return false
    return map.latLngToLayerPoint(position).distanceTo(map.latLngToLayerPoint(fan.cluster.getLatLng())) < fanReach
  }

  function leaveFan({ cluster, markers }: MarkerClusterSpiderfyEvent) {
    if (fan?.cluster === cluster) fan = undefined
    if (!map.hasLayer(clusters)) return
    const people = [...pins.values()].filter(
      ({ marker, person }) => markers.includes(marker) && !marker.getLatLng().equals(person.position!),
    )
    move(people.map(({ marker, person }) => [marker, person]))
  }

  /** People at the same place fan out so that all names can be read. */
  function oneBelowAnother(count: number, { x, y }: Point): Point[] {
    const rows = Math.min(count, mostInColumn)
    return Array.from({ length: count }, (_, at) => {
      const [column, row] = [Math.floor(at / rows), at % rows]
      return L.point(x + column * 130, y + 16 + (row - (rows - 1) / 2) * 34)
    })
  }

  function move(moved: [Marker, Pinned][]) {
    if (moved.length > pins.size * manyMoves && moved.length > 10) {
      const markers = moved.map(([marker]) => marker)
      const described = markers.find((marker) => marker.isPopupOpen())
      clusters.removeLayers(markers)
      for (const [marker, { position }] of moved) marker.setLatLng(position!)
      clusters.addLayers(markers)
      described?.openPopup()
      return
    }
    for (const [marker, { position }] of moved) {
      const before = marker.getLatLng()
      marker.setLatLng(position!)
      glide(marker, before)
    }
  }

  /** From where it was to where it is now. */
  function glide(marker: Marker, before: L.LatLng) {
    const way = map.latLngToLayerPoint(before).subtract(map.latLngToLayerPoint(marker.getLatLng()))
    marker.getElement()?.animate([{ translate: `${way.x}px ${way.y}px` }, { translate: '0 0' }], { duration: 300, easing: 'ease-out' })
  }

  function pinOf(person: Pinned, isFollowed: boolean) {
    const label = person.isAway && person.site ? `${person.name} @ ${person.site.locationCode}` : person.name
    return personPin(kit, { state: stateOf(person), colour: person.colour, label: hasNames ? label : undefined, isFollowed })
  }

  function clusterIcon(cluster: MarkerCluster) {
    const count = cluster.getChildCount()
    const people = cluster.getAllChildMarkers().flatMap((marker) => byMarker.get(marker) ?? [])
    const one = people.find(({ id }) => id === followed)
    const group = element('div', `people-group${people.some(({ isAway }) => isAway) ? ' outofboundary' : ''}${one ? ' followed' : ''}`)
    group.append(element('span', 'count', String(count)))
    if (one) group.append(element('span', 'name', `${one.name} + ${count - 1} more`))
    return L.divIcon({ className: 'person-place group-place', iconSize: [0, 0], html: group })
  }
}

const stateOf = ({ isActive, isAway }: PinnedPerson): PinState => (!isActive ? 'cross' : isAway ? 'outofboundary' : 'circle')
const lookOf = (person: PinnedPerson) => [stateOf(person), person.colour, person.name, person.isAway && person.site?.locationCode].join()
