import type { Session } from 'server/accounts/sessions'

/** The office sees where everybody is. */
export const seesEverybody = ({ groups }: Session) => groups.some((group) => ['admin', 'sales-manager'].includes(group))
