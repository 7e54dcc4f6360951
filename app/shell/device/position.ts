/** Where the device is. */
export interface Position {
  /** At most a minute old, within 30 seconds. Rejects with a sentence. */
  current(): Promise<GeolocationPosition>
  /** Looks for the position ahead, where the person has allowed that before. */
  prepare(): Promise<void>
}

const search: PositionOptions = { enableHighAccuracy: true, maximumAge: 60_000, timeout: 30_000 }

const notAllowed = 'Brixholm may not see your position. Allow "Location" for this page in the settings of your browser, then try again.'
const refusals = [
  undefined,
  notAllowed,
  'Your position cannot be found. Please turn on "Location" in your device.',
  'Timeout while fetching location!',
]

export function createPosition(): Position {
  return {
    current: () =>
      new Promise((resolve, reject) => {
        if (!globalThis.isSecureContext || !navigator.geolocation)
          return reject(new Error('Your position can only be found over a secure address, one that begins with https.'))
        navigator.geolocation.getCurrentPosition(resolve, ({ code, message }) => reject(new Error(refusals[code] ?? message)), search)
      }),
    async prepare() {
      const { state } = (await navigator.permissions?.query({ name: 'geolocation' })) ?? {}
      if (state === 'granted') await this.current()
    },
  }
}
