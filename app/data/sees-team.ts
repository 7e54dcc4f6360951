import type { Services } from 'app/services'

/** Whether the user may know where people are and went. The server refuses everybody else. */
export function seesTeam({ vyxShell }: Pick<Services, 'vyxShell'>): boolean {
  const { groups = [] } = vyxShell.getEnv()
  return ['admin', 'sales-manager'].some((group) => groups.includes(group))
}
