/** Where the device is. */
export interface Position {
  /** At most a minute old, within 30 seconds. Rejects with a sentence. */
  current(): Promise<GeolocationPosition>
  /** Looks for the position ahead, where the person has allowed that before. */
  prepare(): Promise<void>
}

const search: PositionOptions = { enableHighAccuracy: true, maximumAge: 60_000, timeout: 30_000 }

/** `settings` is where the person can allow it. */
export function createPosition(settings = 'for this page in the settings of your browser'): Position {
  const refusals = [
    undefined,
    `Brixholm may not see your position. Allow "Location" ${settings}, then try again.`,
    'Your position cannot be found. Please turn on "Location" in your device.',
    'Timeout while fetching location!',
  ]
  return {
    current,
    async prepare() {
      const { state } = (await navigator.permissions?.query({ name: 'geolocation' })) ?? {}
      if (state === 'granted') await current()
    },
  }

  function current(): Promise<GeolocationPosition> {
    return new Promise((resolve, reject) => {
      if (!globalThis.isSecureContext || !navigator.geolocation)
        return reject(new Error('Your position can only be found over a secure address, one that begins with https.'))
      navigator.geolocation.getCurrentPosition(resolve, ({ code, message }) => reject(new Error(refusals[code] ?? message)), search)
    })
  }
}
