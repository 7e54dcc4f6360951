/** Where a map begins that knows no place yet, by the country in which its user signed in. */
const centres: Record<number, { lat: number; lng: number }> = {
  52: { lat: 56.1304, lng: -106.3468 }, // Canada
  116: { lat: 20.5937, lng: 78.9629 }, // India
  244: { lat: 47.6062, lng: -122.3321 }, // United States
}

export const getCenter = (countryId: unknown) => centres[Number(countryId)]
