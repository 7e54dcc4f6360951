import type { RecordForm } from 'app/forms/record-form'

/** What folders share: lists of options, and running numbers. */
export type ResourceType = 'datasource' | 'sequence'

export const resourceKinds = {
  datasource: {
    title: 'Datasources',
    list: 'partials/datasources-list.html',
    editor: 'partials/datasource-edit.html',
    form: 'dsfields',
    stored: 'dsPostValue',
    none: 'No data sources yet',
  },
  sequence: {
    title: 'Sequences',
    list: 'partials/sequences-list.html',
    editor: 'partials/sequence-edit.html',
    form: 'seqfields',
    stored: 'seqPostValue',
    none: 'No sequences yet',
  },
}

/** What an editor is opened with. Without a row it makes a new entry. */
export interface ResourceOptions {
  label?: string
  row?: { id: string; label?: string; [key: string]: unknown }
  /** With what was entered, when the page opens once more. */
  form?: RecordForm
}
