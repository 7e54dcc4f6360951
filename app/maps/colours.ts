/** Colours by which people are told apart. Red is for who has left his post, grey for who is away from the network. */
const saturation = 0.62
const lightness = 0.36
/** Degrees of the colour circle that are left out around red. */
const redZone = 30
const notRed = 360 - 2 * redZone
const goldenPart = notRed * 0.618

/** The same text has the same colour, on every device. */
export const getColor = (text: string): string => hexOf(hueOf(text))

/** The same as hue, saturation and lightness, for layers that will shade it. */
export const getColorHsl = (text: string): [number, number, number] => [hueOf(text), saturation, lightness]

function hueOf(text: string): number {
  let hash = 0
  for (const letter of text) hash = (Math.imul(hash, 31) + letter.codePointAt(0)!) | 0
  return redZone + (spread(hash) % notRed)
}

/** Neighbours are far apart, for as many as there are: blue, green, violet, teal, ... */
const colourAt = (position: number) => hexOf(redZone + ((180 + position * goldenPart) % notRed))

/** Gives each person one for as long as his map is open, whoever else comes and goes. */
export function createColours(): (id: number) => string {
  const given = new Map<number, string>()
  return (id) => {
    if (!given.has(id)) given.set(id, colourAt(given.size))
    return given.get(id)!
  }
}

/** Neighbouring numbers shall lie far apart. */
function spread(hash: number): number {
  const once = Math.imul(hash ^ (hash >>> 16), 0x85ebca6b)
  const twice = Math.imul(once ^ (once >>> 13), 0xc2b2ae35)
  return (twice ^ (twice >>> 16)) >>> 0
}

function hexOf(hue: number): string {
  const chroma = saturation * Math.min(lightness, 1 - lightness)
  const channel = (offset: number) => {
    const place = (offset + hue / 30) % 12
    return Math.round(255 * (lightness - chroma * Math.max(-1, Math.min(place - 3, 9 - place, 1))))
  }
  return `#${[0, 8, 4].map((offset) => channel(offset).toString(16).padStart(2, '0')).join('')}`
}
