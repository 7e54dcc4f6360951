import type { Folder } from 'app/data/folder-service'

/** Whether this person sees every record of a folder. An empty list of somebody else may have records that only others see. */
export function seesAll({ ref, services, permittedTxns }: Folder): boolean {
  const isAdmin = !ref.shared && services.vyxShell.getEnv().groups?.includes('admin')
  return isAdmin || permittedTxns({}).some(({ id }) => id === 'list')
}
