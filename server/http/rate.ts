/** Route options that limit how often one address may call. Locks that must hold on every server are in the database. */
export const perMinute = (max: number) => ({ config: { rateLimit: { max, timeWindow: '1 minute' } } })
