import type { Services } from 'app/services'

interface PhotoRow {
  rowCount: number
  /** The file's name on the phone, which is also its id and its address there. */
  id: string
  url: string
  name: string
  label: string
}

/**
 * The photos in the app's folder on a phone, by their names: "a_b_c_7_1798700000000_18.52_73.85.jpg" has number, time and place.
 * Nothing here calls it yet.
 */
export async function getMediaList({ device }: Pick<Services, 'device'>): Promise<{ data: { result: PhotoRow[] } }> {
  const names = (await device.storage?.names('')) ?? []
  const photos = names.map((name) => ({ name, parts: name.split('_') })).filter(({ parts }) => Number(parts[4]) > 0)
  photos.sort((one, other) => numberOf(other.parts) - numberOf(one.parts))
  const result = photos.map(({ name, parts: [, , , , time, latitude, longitude] }) => {
    const label = `photo taken: ${new Date(Number(time))} @ ${latitude},${longitude}`
    return { rowCount: photos.length, id: name, url: name, name, label }
  })
  return { data: { result } }
}

const numberOf = (parts: string[]) => Number(parts[3]) || 0
