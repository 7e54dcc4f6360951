import type { FastifyRequest } from 'fastify'

/**
 * Route options that limit how often somebody may call. Whoever is signed in counts for himself: a whole office has one address. Locks
 * that must hold on every server are in the database.
 */
export const perMinute = (max: number) => ({ config: { rateLimit: { max, timeWindow: '1 minute', keyGenerator: callerOf } } })

const callerOf = ({ session, ip }: Partial<FastifyRequest>) => (session ? `person ${session.userId}` : networkOf(ip ?? ''))

/** Who has an address of the newer kind has millions of them: their first half is the same. */
export function networkOf(ip: string): string {
  if (!ip.includes(':') || ip.includes('.')) return ip
  const [start, end = ''] = ip.split('::').map((part) => part.split(':').filter(Boolean))
  const missing = ip.includes('::') ? 8 - start.length - end.length : 0
  return [...start, ...Array(missing).fill('0'), ...end].slice(0, 4).join(':')
}
