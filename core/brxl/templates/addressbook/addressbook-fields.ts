/** The fields of a contact: an account (another business, or the own one) or a member of the team. */
import type { FieldDef, QueryFn, QueryInputs, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { customFieldsOfForm } from '../../components/kind/folder-kind'
import { filterFieldsByActiveModules } from '../../components/resources/custom-fields'
import {
  beforeCustomFields,
  field,
  hidden,
  inFiltersAndReports,
  mapMarker,
  mapRoute,
  picker,
  recordset,
  select,
  tel,
  text,
  toggle,
} from '../../components/resources/field-builders'
import { getCustomFilterFields } from '../../components/resources/filter-fields'
import { statesData } from '../../components/resources/statesData'
import { fieldsByFolders } from './fields-by-folders'

const byId = { textField: 'label', valueField: 'id' }

/** A label in the forms that edit a contact, hidden where it has no number yet; elsewhere a number. */
const idControls: Record<string, string> = {
  editTeamMember: 'label',
  editAccount: 'label',
  createTeamMember: 'hidden',
  createAccount: 'hidden',
  brixel: 'docpicker',
}

/**
 * Outside these three contexts the type is a hidden field and the groups are a plain label.
 */
const typeControls: Record<string, string> = { filter: 'select', report: 'select', brixel: 'select' }
const groupsControls: Record<string, string> = { filter: 'docpicker', report: 'select', brixel: 'select' }

/** Where login, status and groups can be entered. Later on they change by transactions of their own. */
const entryContexts = ['create', 'createTeamMember', 'createAccount', 'filter', 'report']

/**
 * Applied to own and custom fields together, so a custom field with one of these ids is dropped as
 * well.
 */
const notOfTeam = ['contacts', 'route', 'phone', 'websiteUrl', 'logo']
const notOfAccounts = [
  ...['mobile', 'mobileCountryId', 'locationMarker', 'route', 'status', 'photo', 'logo'],
  ...['pfDeduct', 'pfPolicy', 'pfPercentage', 'pfAmount'],
  ...['esiDeduct', 'esiExceed', 'esiPercentage', 'esiEmpPercentage', 'esiPolicy', 'esiAmount'],
]
/**
 * Used in place of the list for accounts, not on top of it: the logo and the `pf` and `esi` fields
 * stay in the own profile, while groups and contacts go.
 */
const notOfOwnProfile = ['mobile', 'mobileCountryId', 'route', 'locationMarker', 'contacts', 'status', 'groups', 'photo']

const neverFiltered = ['route', 'locationMarker', 'contacts', 'photo', 'logo']
/**
 * Left out in addition to the fields above. With no type chosen nothing more is dropped, and the
 * filter offers the fields of both types.
 */
const notFilteredByType: Record<string, string[]> = {
  team: ['phone', 'websiteUrl'],
  accounts: ['mobile', 'mobileCountryId', 'status'],
}

/** What a form is made of. */
interface Parts {
  inputs: QueryInputs
  /**
   * Already numbered for the full form; a form that inserts a field has to number again.
   */
  own: FieldDef[]
  custom: FieldDef[]
}

/** Transactions with a form of their own. */
const formsByTxn: Record<string, (parts: Parts) => FieldDef[] | undefined> = {
  // `contactPerson` is not among the own fields and has no number yet. Numbering the five together
  // gives -5 to -1 in the order written here.
  createAccount: ({ inputs, own, custom }) => {
    // Taking the first one as the name relies on `pick` answering in the order of the ids and on
    // the own fields having a name.
    const [name, ...others] = pick(own, ['name', 'mobileCountryId', 'mobile', 'logo'])
    // Of the custom fields only this one is asked for on creation; a business that has not set it
    // up simply gets none.
    return [...beforeCustomFields([name, contactPerson(inputs), ...others]), ...pick(custom, ['sales_region'])]
  },
  // Not numbered again, so the numbers have gaps (-16, -15, -14, -2), but the order is kept.
  createTeamMember: ({ own }) => pick(own, ['name', 'mobileCountryId', 'mobile', 'logo']),
  // Undefined is no empty form: it tells `formOf` to go on to the form by type, which is how an
  // account of another business gets the usual account form.
  editBusinessProfile: ({ inputs, own, custom }) =>
    isOwnProfile(inputs.values) ? [...without(own, notOfOwnProfile), ...custom] : undefined,
  // Made of these two pickers alone; neither the contact's own fields nor custom ones appear.
  applyBusinessSettings: () =>
    beforeCustomFields([
      accountPicker('srcAccount', 'Source Account', 'type == "accounts" and name != "Brixholm" and businessId != null'),
      accountPicker('targetAccount', 'Target Account', 'type == "accounts" and businessId == null'),
    ]),
  applyPartnership: () => beforeCustomFields([text('srcAccountContainerAddressbookId', 'Partnership Code', { includeInFilters: false })]),
}

const formsByType: Record<string, (parts: Parts) => FieldDef[]> = {
  team: ({ own, custom }) => without([...own, ...custom], notOfTeam),
  accounts: ({ own, custom }) => without([...own, ...custom], notOfAccounts),
}

interface AddressbookFields {
  fields: QueryFn<FieldDef[]>
  filterFields: QueryFn<FieldDef[]>
  /** What a statistical report can be on. */
  reportOnFields: QueryFn<FieldDef[]>
}

export function addressbookFields(vyxDoctypes: VyxDoctypes): AddressbookFields {
  const customFields = customFieldsOfForm(vyxDoctypes)

  return {
    fields: (args) => (inputs) => {
      // Forms are cut before folders and overrides are looked at, so an override cannot bring back
      // a field that the form left out.
      const all = formOf({ inputs, own: numbered(inputs), custom: customFields(args)(inputs) })
      // Copies the table without the one entry, leaving the shared table as it is for the next
      // call.
      const { gpsUserTrackingEnabled, ...others } = fieldsByFolders
      // Whoever may refuse to be tracked does so here, whatever folders are in use.
      const needed = mayRefuseTracking(inputs) ? others : fieldsByFolders
      // A field without an entry in the table is not tied to a folder. With no folder in use the
      // route goes, while the tracking switch stays if its entry was taken out above.
      const fields = filterFieldsByActiveModules(args)({ ...inputs, fields: all, fieldsByFolders: needed })
      // Changes the fields in place, and comes last so that it has the final word on what is
      // read-only: `{ name: true }` leaves the name as the only open field.
      if (inputs.overrideFields) vyxUtility.applyOverridesOnFields(fields, inputs.overrideFields)
      return fields
    },
    filterFields: (args) => (inputs) => {
      // A filter form holds the chosen option.
      const type = vyxUtility.getObjectValueByKey(inputs.values, 'type.id') ?? inputs.values?.type
      // The type may come as `{ id: 'team' }` or as plain `'team'`; both lead to the same entry. A
      // type without one adds nothing to the general list.
      const left = [...neverFiltered, ...(entryOf(notFilteredByType, type) ?? [])]
      // Only the built-in countries lose their default; the custom filter fields are appended as
      // they come.
      return [...without(numbered(inputs), left).map(withoutCountry), ...getCustomFilterFields(vyxDoctypes)(args)(inputs)]
    },
    // Hands on no values, so the answer is the same whatever type of contact the report is about.
    reportOnFields: () => (inputs) =>
      numbered({ doctypeId: inputs.doctypeId, selTxn: 'report' }).filter(({ includeInReports }) => includeInReports),
  }
}

function formOf(parts: Parts): FieldDef[] {
  const { selTxn, values } = parts.inputs
  // Transaction before type, then everything. `editBusinessProfile` on an account with owner 42
  // and business 7 has an entry but gets undefined from it, so the form for `accounts` is used; a
  // record without a known type ends with all own and custom fields.
  return entryOf(formsByTxn, selTxn)?.(parts) ?? entryOf(formsByType, values?.type)?.(parts) ?? [...parts.own, ...parts.custom]
}

/** The business's record of itself. */
function isOwnProfile(values: QueryInputs['values']): boolean {
  // A missing id and null count as the same, so an account with neither id is taken for the own
  // profile too.
  return values?.type === 'accounts' && (values.ownerBusinessId ?? null) === (values.businessId ?? null)
}

/**
 * Asked in two places that have to agree: it keeps the tracking switch in the form whatever the
 * folders, and it makes the switch visible.
 */
const mayRefuseTracking = ({ values }: Pick<QueryInputs, 'values'>) =>
  vyxUtility.getObjectValueByKey(values, 'attributes.tracking') === 'optional'

/**
 * Numbers run from minus the length of the list up to -1: of 24 fields the first gets -24, the
 * ninth, the name, -16.
 */
const numbered = (inputs: QueryInputs) => beforeCustomFields(contactFields(inputs))

/** In their order, still without display orders. */
export function contactFields({ selTxn = '', values }: QueryInputs): FieldDef[] {
  // The expression is kept as text, hence `String`: 'true' or 'false', not a boolean.
  const whenViewed = { readonlyExpr: String(selTxn === 'view') }
  // Any transaction outside the entry contexts closes these fields, also when none is given. In
  // `editTeamMember` the mobile number is thus read-only while the name can be changed.
  const afterEntry = { readonlyExpr: String(!entryContexts.includes(selTxn)) }
  // Decides nothing but the label of the id: short in these forms, spelled out elsewhere.
  const isEditedByForm = ['editTeamMember', 'editAccount', 'createAccount', 'createTeamMember'].includes(selTxn)

  return [
    field(idControls[selTxn] ?? 'number', 'id', isEditedByForm ? 'id' : 'Addressbook Id', {
      ...inFiltersAndReports,
      doctypeId: 'addressbook',
      source: {
        service: 'vyxAddressbookService',
        rowTemplateUrl: 'partials/addressbook-row.html',
        filters: { status: { accepted: true, departed: true } },
      },
      textFields: { name: true },
      valueField: 'id',
    }),
    field(selTxn === 'brixel' ? 'number' : 'hidden', 'businessId', 'Business Id', inFiltersAndReports),
    mapMarker('locationMarker', 'Location Marker', {
      path: 'attributes.customFields.locationMarker',
      ...whenViewed,
      ...inFiltersAndReports,
    }),
    mapRoute('route', 'Route', { path: 'attributes.customFields.route', ...whenViewed, ...inFiltersAndReports }),
    field(typeControls[selTxn] ?? 'hidden', 'type', 'Type', { source: { data: sameLabels('accounts', 'team') }, ...byId }),
    field(groupsControls[selTxn] ?? 'label', 'groups', 'Groups', {
      ...afterEntry,
      doctypeId: 'groups',
      source: { service: 'vyxGroupsService', rowTemplateUrl: 'partials/groups-row.html' },
      textField: 'name',
      valueField: 'id',
      allowMultipleSelection: true,
      includeInFilters: true,
      primaryFilterId: 'name',
    }),
    toggle('gpsUserTrackingEnabled', 'GPS Tracking', {
      path: 'attributes.customFields.gpsUserTrackingEnabled',
      visible: mayRefuseTracking({ values }),
    }),
    select('status', 'Status', sameLabels('invited', 'accepted', 'departed'), { ...afterEntry, ...byId }),
    text('name', 'Name', whenViewed),
    country('mobileCountryId', 'Mobile Country Code', afterEntry),
    tel('mobile', 'Mobile', afterEntry),
    text('address1', 'Address 1', whenViewed),
    text('address2', 'Address 2', whenViewed),
    text('city', 'City', whenViewed),
    select('state', 'State/Union Territory', vyxUtility.clone(statesData), { ...whenViewed, ...byId }),
    country('countryId', 'Country', whenViewed),
    text('zipcode', 'Zipcode', whenViewed),
    text('phone', 'Phone', whenViewed),
    text('fax', 'Fax', whenViewed),
    text('emailId', 'Email Id', whenViewed),
    text('websiteUrl', 'Website URL', whenViewed),
    picture('photo', 'Photo', whenViewed),
    picture('logo', 'Logo', whenViewed),
    recordset(
      'contacts',
      'Contacts',
      [
        text('name', 'Name'),
        text('contactDesignation', 'Designation'),
        country('mobileCountryId', 'Mobile Country'),
        text('mobile', 'Mobile'),
        text('emailId', 'Email Id'),
        // Carried along, so that saving the list keeps what each contact agreed to.
        hidden('optins', 'Optins'),
      ],
      whenViewed,
    ),
  ]
}

const contactPerson = ({ selTxn }: QueryInputs) => text('contactPerson', 'Contact Person', { readonlyExpr: String(selTxn === 'view') })

/** India, unless somebody chooses another one. */
function country(id: string, label: string, keys?: FieldDef): FieldDef {
  // The given keys are spread last, so a caller can replace the default or the source.
  return select(id, label, {
    defaults: 116,
    placeholder: 'Select',
    source: { url: '/common/mobile-countries-list' },
    textField: 'countryName',
    valueField: 'countryId',
    ...keys,
  })
}

/** A filter must not begin with a country. */
function withoutCountry(each: FieldDef): FieldDef {
  // Sets null on a copy. With the default left in, a new filter would show only contacts of that
  // one country.
  return each.id === 'mobileCountryId' || each.id === 'countryId' ? { ...each, defaults: null } : each
}

const oneByName = {
  allowMultipleSelection: false,
  allowSelectAll: false,
  primaryFilterId: 'name',
  valueField: 'id',
}

/**
 * The id also names the place where the picture is stored: `photo` is kept under
 * `attributes.customFields.photo`.
 */
function picture(id: string, label: string, keys: FieldDef): FieldDef {
  return picker(id, label, {
    path: `attributes.customFields.${id}`,
    doctypeId: 'media',
    source: { service: 'vyxMediaService', rowTemplateUrl: 'partials/media-row.html', filters: '' },
    datasource: 'mediaName',
    ...oneByName,
    textFields: { name: true },
    ...keys,
  })
}

/**
 * `filters` is an expression over the fields of a contact and limits which accounts can be picked.
 */
function accountPicker(id: string, label: string, filters: string): FieldDef {
  return picker(id, label, {
    doctypeId: 'addressbook',
    source: { service: 'vyxAddressbookService', rowTemplateUrl: 'partials/addressbook-row.html', filters },
    includeInFilters: false,
    ...oneByName,
    textFields: { name: true },
  })
}

const sameLabels = (...ids: string[]) => ids.map((id) => ({ id, label: id }))

/** In the order of `ids`. */
function pick(fields: FieldDef[], ids: string[]): FieldDef[] {
  // An id without a field is dropped, leaving no hole, so the result may be shorter than `ids`.
  return ids.map((id) => fields.find((each) => each.id === id)).filter((each) => each !== undefined)
}

function without(fields: FieldDef[], ids: string[]): FieldDef[] {
  // Answers a new list in the old order, with display orders untouched; ids that match no field do
  // no harm.
  return fields.filter(({ id = '' }) => !ids.includes(id))
}

/** The entry of that very name; a record may hold any text as its type. */
function entryOf<Entry>(table: Record<string, Entry>, name: unknown): Entry | undefined {
  // Own keys only: for a type such as `toString` a plain lookup would find the inherited function,
  // and the caller would run it as a form.
  return typeof name === 'string' && Object.hasOwn(table, name) ? table[name] : undefined
}
