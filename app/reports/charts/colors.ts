/** As many colours as a chart can need: a few chosen ones, then as different as they can be. */
const chosen = ['#003366', '#999966', '#009900', '#00ff99', '#0066cc', '#cc6600', '#ffcc66', '#ff9966']

const count = 114
/** Degrees on the circle of colours. By this angle no two of them ever meet. */
const apart = 137.508

export const seriesColors = [...chosen, ...Array.from({ length: count - chosen.length }, (_, index) => colorAt(index))]

function colorAt(index: number): string {
  const [hue, saturation, lightness] = [(index * apart) % 360, 0.45 + (index % 3) * 0.15, 0.34 + (index % 4) * 0.08]
  const channel = (offset: number) => {
    const place = (offset + hue / 30) % 12
    const value = lightness - saturation * Math.min(lightness, 1 - lightness) * Math.max(-1, Math.min(place - 3, 9 - place, 1))
    return Math.round(value * 255)
      .toString(16)
      .padStart(2, '0')
  }
  return `#${channel(0)}${channel(8)}${channel(4)}`
}
