import type { FastifyRequest } from 'fastify'

/** The full address of a path for an answer, on the host that the client called. */
export const ownAddress = ({ protocol, host }: FastifyRequest, path: string): string => `${protocol}://${host}${path}`
