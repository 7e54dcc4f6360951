/** Lines on maps as short texts: the steps between their points, each number in groups of five bits. */
type Place = [latitude: number, longitude: number]

const precision = 1e6
const firstLetter = 63
const more = 0x20

export function encodeLine(points: readonly Readonly<Place>[]): string {
  const last = [0, 0]
  return points
    .flatMap((point) =>
      point.map((degrees, axis) => {
        const now = Math.round(degrees * precision)
        const step = now - last[axis]!
        last[axis] = now
        return encodeStep(step)
      }),
    )
    .join('')
}

/** The sign goes to the last bit, so that short steps are short texts. */
function encodeStep(step: number): string {
  let rest = step < 0 ? -2 * step - 1 : 2 * step
  let text = ''
  for (; rest >= more; rest = Math.floor(rest / more)) text += String.fromCharCode(((rest % more) | more) + firstLetter)
  return text + String.fromCharCode(rest + firstLetter)
}

/** Other services write lines with five `digits`. */
export function decodeLine(text: string, digits = 6): Place[] {
  const scale = 10 ** digits
  const points: Place[] = []
  const last = [0, 0]
  let axis = 0
  let step = 0
  let weight = 1
  for (const letter of text) {
    const bits = letter.charCodeAt(0) - firstLetter
    step += (bits % more) * weight
    weight *= more
    if (bits >= more) continue
    last[axis]! += step % 2 ? -(step + 1) / 2 : step / 2
    if (axis === 1) points.push([last[0]! / scale, last[1]! / scale])
    axis = 1 - axis
    step = 0
    weight = 1
  }
  return points
}
