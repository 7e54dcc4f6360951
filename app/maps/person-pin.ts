import type { DivIcon } from 'leaflet'
import { element, type MapKit } from './map-kit'

/** `record`: something that a person made there. */
export type PinState = 'circle' | 'cross' | 'outofboundary' | 'record'

interface Pin {
  state: PinState
  colour: string
  /** Stands beside the pin. */
  label?: string
  isFollowed?: boolean
}

const drop = 'M0-32C-7-32-12-27-12-20.5-12-12-3.5-6 0 0 3.5-6 12-12 12-20.5 12-27 7-32 0-32Z'
const heads: Record<PinState, string> = {
  circle: '<circle cy="-20.5" r="4.5" fill="#fff"/>',
  outofboundary: '<circle cy="-20.5" r="4.5" fill="#fff"/>',
  cross: '<path d="M-4-24.5 4-16.5M4-24.5-4-16.5" stroke="#fff" stroke-width="2.4" stroke-linecap="round"/>',
  record:
    '<path d="M-4.5-27H2L5-24V-14H-4.5ZM-2-21.5H2.5M-2-18H2.5" fill="none" stroke="#fff" stroke-width="1.6" stroke-linejoin="round"/>',
}

/** A drop whose tip is the position. Somebody inactive is grey with a cross, and red is for who has left his site. */
export function personPin({ L }: MapKit, { state, colour, label, isFollowed }: Pin): DivIcon {
  const pin = element('div', `person-pin ${state}${isFollowed ? ' followed' : ''}`)
  // Nothing in this markup comes from outside.
  pin.innerHTML = `<svg viewBox="-22 -38 44 44" width="44" height="44" aria-hidden="true"><path d="${drop}" class="drop"/>${heads[state]}</svg>`
  pin.style.setProperty('--person', colour)
  if (label) pin.append(element('span', 'name', label))
  return L.divIcon({ className: 'person-place', iconSize: [0, 0], popupAnchor: [0, -30], html: pin })
}
