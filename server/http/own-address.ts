import type { FastifyRequest } from 'fastify'

/** The full address of a path for an answer, on the host that the client called. */
export const ownAddress = ({ protocol, host }: FastifyRequest, path: string): string => `${protocol}://${host}${path}`

/** Whether the page that asks is open on the server's own machine. A proxy may hide who asks, but not the page's address. */
export function isOnThisMachine({ ip, headers: { origin } }: FastifyRequest): boolean {
  return /^(::1|(::ffff:)?127\..*)$/.test(ip) && /^https?:\/\/(localhost|127\.[\d.]+|\[::1\])(:\d+)?$/.test(origin ?? '')
}
