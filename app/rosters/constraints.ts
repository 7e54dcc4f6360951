/** Guards who are pinned to a contract, or blocked there. The contract holds it; what was changed here lies over it. */

import { folderRef } from 'app/data/folder-ref'
import { type Folder, folderService } from 'app/data/folder-service'
import type { FolderGrid, GridRow } from 'app/grid/customizations'
import type { RecordId } from 'core/utils/vyx-payroll-engine/records'
import { firstPicked, valuesOf } from 'core/utils/vyx-utility/record-values'
import { placeOf, recordOf } from './rows'

/** Without site and designation it holds for the whole contract. */
interface GuardConstraint {
  status: boolean
  locationCode: string | null
  designation: RecordId | null
}

type Kind = 'pinGuards' | 'disallowGuards'
type Constraints = Partial<Record<Kind, Record<string, GuardConstraint>>>

export interface GuardConstraints {
  mayChange(): boolean
  /** Pins or blocks the row's guard, or ends it. Answers the new entry; nothing for a row that is not complete. */
  toggle(row: GridRow, kind: Kind, scope: 'contract' | 'location'): GuardConstraint | undefined
  /** A guard is shown as one of both. */
  markOf(row: GridRow): 'pinned' | 'blocked' | undefined
  discard(): void
}

const none: GuardConstraint = { status: false, locationCode: null, designation: null }

/** The folder of the business whose allocations are shown. */
export const neighbourFolder = ({ folder }: FolderGrid, doctypeId: string): Folder =>
  folderService(folder.services, folderRef(doctypeId, folder.ref.businessId))

/** Whether the entry holds at the site and for the designation of the row. */
export function isMeant(entry: GuardConstraint, row: GridRow): boolean {
  const { site, designation } = placeOf(row)
  return (!entry.locationCode && !entry.designation) || (entry.locationCode === site && String(entry.designation) === String(designation))
}

export function createConstraints(grid: FolderGrid): GuardConstraints {
  /** By contract, kind and guard. */
  const changed = new Map<string, GuardConstraint>()
  const keyOf = (contract: unknown, kind: Kind, guard: unknown) => `${contract}/${kind}/${guard}`

  return {
    mayChange: () =>
      neighbourFolder(grid, 'contracts')
        .permittedTxns()
        .some(({ id }) => id === 'edit'),
    toggle(row, kind, scope) {
      const { contract, guard, designation, site } = placeOf(row)
      if (contract === undefined || guard === undefined || designation === undefined) return undefined
      const isOn = entryOf(row, kind)?.status === true
      const place = scope === 'location' ? { locationCode: site ?? null, designation } : { locationCode: null, designation: null }
      const entry = isOn ? none : { status: true, ...place }
      const other = kind === 'pinGuards' ? 'disallowGuards' : 'pinGuards'
      const entries = { [kind]: { [guard]: entry }, [other]: { [guard]: none } } as Constraints
      for (const each of [kind, other] as const) changed.set(keyOf(contract, each, guard), entries[each]![guard]!)
      const { ref, services } = grid.folder
      const request = {
        txnId: 'edit',
        ...(ref.businessId && { targetBusinessId: ref.businessId }),
        doctypeId: 'contracts',
        id: contract,
        userInput: { type: 'contracts', attributes: { schedulingConstraints: entries } },
      }
      services.vyxTxnQueueService.addToTxnQueue(request, grid.view.name)
      return entry
    },
    markOf(row) {
      const holds = (kind: Kind) => {
        const entry = entryOf(row, kind)
        return entry?.status === true && isMeant(entry, row)
      }
      return holds('pinGuards') ? 'pinned' : holds('disallowGuards') ? 'blocked' : undefined
    },
    discard: () => changed.clear(),
  }

  function entryOf(row: GridRow, kind: Kind): GuardConstraint | undefined {
    const { contract, guard } = placeOf(row)
    if (contract === undefined || guard === undefined) return undefined
    const own = changed.get(keyOf(contract, kind, guard))
    if (own) return own
    const stored = firstPicked(valuesOf(recordOf(row)).contractId)?.attributes as { schedulingConstraints?: Constraints } | undefined
    return stored?.schedulingConstraints?.[kind]?.[guard]
  }
}
