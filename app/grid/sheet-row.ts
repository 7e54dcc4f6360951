import type { Row } from 'app/data/vyx-rowset'
import type { RecordForm } from 'app/forms/record-form'
import { vyxUtility } from 'core/utils/vyx-utility'
import { toRaw } from 'vue'
import type { GridRow, GridRowState } from './types'

export interface SheetRow extends GridRow {
  /** Stands on top until the list is fetched again. */
  isRecent: boolean
  /** What is wrong with a value, by the path of its field. */
  readonly faults: ReadonlyMap<string, string>
  /** Texts for which a record is still looked for, by the path of their field. */
  readonly waiting: Map<string, string>
  /** Names that nobody has, by the path of their field. A new row waits until they are right or given up. */
  readonly unfound: ReadonlyMap<string, string>
  isNew(): boolean
}

/** What a row needs to know beside its record. */
export interface OpenRow extends SheetRow {
  id: number | string
  /** The record as the list has it. */
  stored: Row
  form?: RecordForm
  edited: Set<string>
  /** What the edited values were made from. */
  bases: Map<string, unknown>
  /** Where something was entered since the last answer, also when it was set back. */
  touched: Set<string>
  /** What was sent without an answer, by the path of its field. */
  sent: Map<string, unknown[]>
  faults: Map<string, string>
  unfound: Map<string, string>
  rights?: Set<string>
}

export const hasEdits = (row: OpenRow) => row.isNew() || row.edited.size > 0

export function openRow(key: string, id: number | string, stored: Row): OpenRow {
  const state: GridRowState = { deleted: false, hide: false, highlight: false }
  const row: OpenRow = {
    key,
    id,
    stored,
    state,
    edited: new Set(),
    bases: new Map(),
    touched: new Set(),
    sent: new Map(),
    faults: new Map(),
    unfound: new Map(),
    waiting: new Map(),
    isRecent: false,
    get record() {
      return row.form && hasEdits(row) ? toRaw(row.form.record) : row.stored
    },
    isNew: () => typeof row.id === 'string' && row.id.startsWith('new_'),
    isEdited: (path) => (path === undefined ? row.edited.size > 0 : row.edited.has(path)),
    before: (path) => (row.bases.has(path) ? row.bases.get(path) : vyxUtility.getObjectValueByKey(row.stored, path)),
    unanswered: (path) => row.sent.get(path) ?? [],
  }
  return row
}
