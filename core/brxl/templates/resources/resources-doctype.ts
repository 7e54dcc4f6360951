/** Definitions of an administrator: custom fields, data sources, sequences and transactions. It turns them into what the settings store. */
import type {
  ClientConfig,
  DataSourceDef,
  DoctypeModule,
  FieldDef,
  QueryFn,
  QueryInputs,
  SequenceDef,
  ServerConfig,
  VyxDoctypes,
} from 'core/lib/vyx-doctypes'
import { answering } from '../../components/answering'
import { select, text } from '../../components/resources/field-builders'
import { resourceInstances } from '../../components/resources/field-storing'
import { migrateResource } from '../../components/resources/old-definitions'
import { resourceDefinitions } from '../../components/resources/resource-definitions'
import { kindTxns } from '../../components/txns/kind-txns'
import { txnPostValue } from '../../components/txns/txn-editor'
import { systemTxns } from '../../doctypes/system-doctype'
import { type Choice, capitalised, isStatic, writtenOptions } from './choices'
import { getEditor, getTypeFromInputs } from './resource-editors'
import { datasourceEditor, sequenceEditor } from './source-editors'

const clientConfig: ClientConfig = {
  partials: { list: 'resources.html', edit: 'resource-edit.html' },
  urls: { list: '/shells/list', txn: '/settings/applyTransaction' },
}

const serverConfig: ServerConfig = {
  schema: 'applications',
  table: 'settings',
  view: 'vyxview_shells',
  queue: 'vyxview_shells_queue',
  api: { sendNotifications: 'settings.sendNotifications' },
}

const atxns = systemTxns([
  { id: 'view', label: 'View', check: ({ isAdmin }) => isAdmin },
  { id: 'list', label: 'List', check: ({ isAdmin }) => isAdmin },
])

/** The three kinds of picker are one choice, "Picker", while a field is created. */
const pickerTypes = ['select', 'categories', 'docpicker']
const notOffered = ['location', 'mapRoute', ...pickerTypes]

/** Name and type are fixed once the field is stored. */
function fieldForm(vyxDoctypes: VyxDoctypes): QueryFn<FieldDef[]> {
  return (args) => (inputs) => {
    const isNew = inputs.selTxn === 'create'
    const readonlyExpr = String(!isNew)
    return [
      text('id', 'Name', { path: 'id', vyxConstraint: ['alphanumeric'], readonlyExpr }),
      text('label', 'Display Name', { path: 'label' }),
      select('type', 'Field Type', isNew ? typesOfNewField() : typesOfStoredField(inputs), {
        path: 'type',
        defaults: 'text',
        readonlyExpr,
      }),
      getEditor(vyxDoctypes)(args)(inputs),
    ]
  }
}

function typesOfNewField(): Choice[] {
  const types = Object.values(resourceDefinitions).map((defaults) => defaults().type as string)
  return [...types.filter((type) => !notOffered.includes(type)), 'picker'].map(typeChoice)
}

function typesOfStoredField(inputs: QueryInputs): Choice[] {
  const type = getTypeFromInputs(inputs)
  return [{ text: 'unknown', value: 'unknown' }, ...(type === 'picker' ? pickerTypes : [type]).map(typeChoice)]
}

const typeChoice = (type: string): Choice => ({ text: capitalised(type), value: type })

/** Null for a type that cannot be stored, such as a picker whose kind was never chosen. */
const postValue: QueryFn<FieldDef | null> =
  () =>
  ({ values = {} }) => {
    const type = String(values.type === 'picker' ? values.pickertype : values.type)
    return Object.hasOwn(resourceInstances, type) ? resourceInstances[type as keyof typeof resourceInstances](values) : null
  }

/** Options that were entered win over a folder that was picked as well. */
const dsPostValue: QueryFn<DataSourceDef> =
  () =>
  ({ values = {} }) => {
    const source = { ...values, data: writtenOptions(values.data) } as DataSourceDef
    const { data, doctypeId, forceServerFetch, filters } = source
    return { ...named(source), ...(isStatic(source) ? { data } : { doctypeId, forceServerFetch, filters }) }
  }

const seqPostValue: QueryFn<SequenceDef> =
  () =>
  ({ values }) => {
    if (!values) throw new Error('cannot figure out post value for sequence')
    const sequence = values as SequenceDef
    return { ...named(sequence), value: sequence.value }
  }

const named = ({ id, label }: { id?: string; label?: string }) => ({ id, label: label?.trim() || capitalised(id) })

export function createResourcesDoctype(vyxDoctypes: VyxDoctypes): DoctypeModule {
  return {
    queries: {
      clientConfig: answering(clientConfig),
      serverConfig: answering(serverConfig),
      fields: fieldForm(vyxDoctypes),
      postValue,
      dsfields: datasourceEditor(vyxDoctypes),
      dsPostValue,
      seqfields: sequenceEditor,
      seqPostValue,
      txnPostValue,
      migrateResource,
      ...kindTxns(vyxDoctypes, { atxns, clientConfig }, ['txns', 'permittedTxns', 'editableTxns']),
    },
  }
}
