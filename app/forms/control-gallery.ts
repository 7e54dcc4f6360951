/** The fields and values of the control gallery: some values are given, others come from the defaults, for comparison. */
import type { FieldDef } from 'core/lib/vyx-doctypes'

const cities = ['Varanasi', 'Pune', 'Kolkata'].map((text) => ({ text, value: text.toLowerCase() }))
const keywords = (id: string): FieldDef => ({ id, type: 'text', label: 'Keywords', defaults: 'keywords' })
const category = (id: number, name: string, children: string[] = []) => ({
  id,
  name,
  children: children.map((child, at) => ({ id: id * 100 + at, name: child })),
})

const categories = [
  category(1, 'Uniforms', ['Shirts', 'Trousers', 'Caps']),
  category(2, 'Equipment', ['Torches', 'Radios', 'Batons', 'Whistles', 'Vests', 'Cones', 'Locks', 'Mirrors', 'Belts', 'Gloves', 'Masks']),
  category(3, 'Vehicles'),
  category(4, 'Furniture'),
  category(5, 'Stationery'),
  category(6, 'Services'),
]

const unit = (groupby: string, value: string, factor: number) => ({ groupby, value, text: value, factor })
const units = [
  unit('count', 'unit', 1),
  unit('count', 'pair', 2),
  unit('count', 'dozen', 12),
  unit('weight', 'kg', 1),
  unit('weight', 'pound', 2.2),
  unit('area', 'sqm', 1),
  unit('area', 'sqft', 10.76),
]

const dayBefore = () => ({ userMin: new Date(Date.now() - 24 * 3600 * 1000).toISOString(), userMax: new Date().toISOString() })

export const galleryFields = (): FieldDef[] => [
  {
    id: 'day2',
    type: 'controlset',
    label: 'day 2',
    readonly: true,
    ctrls: [
      { id: 'attType', type: 'text', label: 'attTye' },
      { id: 'workingHrs', type: 'number', label: 'Working Hrs' },
      { id: 'overtimeHrs', type: 'number', label: 'Overtime Hrs' },
    ],
  },
  { id: 'testbarcode', type: 'barcode', label: 'IMEI', readonly: true },
  { id: 'binFile', type: 'media', label: 'Photo' },
  { id: 'mapRoute', type: 'link', label: 'Test Map Route Matching', partial: 'test-map-route.html' },
  {
    id: 'recordsetLocal',
    type: 'recordset',
    label: 'Recordset Local',
    template: 'grid',
    recordDef: [
      { id: 'note', type: 'text', label: 'Notes' },
      { id: 'count', type: 'number', label: 'Count' },
      { id: 'kids', type: 'recordset', label: 'Kids', recordDef: [{ id: 'name', type: 'text', label: 'Name' }] },
    ],
  },
  { id: 'businessLocation', type: 'map-marker', label: 'Location Marker' },
  { id: 'location', type: 'location', label: 'Location' },
  { id: 'testSelectCats', type: 'categories', label: 'Products Category', categories, textField: 'name', valueField: 'id' },
  {
    id: 'docpickerMultiSelect',
    type: 'docpicker',
    label: 'Document Picker(Multi Select)',
    allowMultipleSelection: true,
    doctypeId: 'employees',
    source: { service: 'vyxTrackingService', doctypeId: 'employees' },
    textFields: { employeeName: true },
  },
  {
    id: 'docpickerSingleSelect',
    type: 'docpicker',
    label: 'Document Picker (Single Select)',
    doctypeId: 'products',
    source: { service: 'vyxTrackingService', doctypeId: 'products' },
    textFields: { name: true },
    primaryFilterId: 'name',
  },
  {
    id: 'category_radio',
    type: 'propertysheet-radio',
    label: 'Category Radio',
    data: [
      { id: 'first', type: 'propertysheet', label: 'First', disabled: true, data: [keywords('keywords')] },
      { id: 'second', type: 'propertysheet', label: 'Second', data: [keywords('keywords')] },
    ],
  },
  {
    id: 'category',
    type: 'propertysheet',
    label: 'Category Propsheet',
    readonly: true,
    data: [
      { id: 'plain', type: 'propertysheet', label: 'Plain', data: [keywords('keywords')] },
      {
        id: 'mixed',
        type: 'propertysheet',
        label: 'Mixed',
        data: [
          keywords('keywords'),
          { id: 'city', type: 'radio', label: 'City', data: cities, defaults: 'varanasi' },
          { id: 'isOpen', type: 'checkbox', label: 'Open', defaults: true },
          {
            id: 'size',
            type: 'select',
            label: 'Size',
            source: {
              data: [
                { id: 's', label: 'Small' },
                { id: 'l', label: 'Large' },
              ],
            },
          },
        ],
      },
    ],
  },
  {
    id: 'email',
    type: 'text',
    label: 'Email',
    placeholder: 'Type your email',
    defaults: 'guard@example.com',
    vyxConstraint: ['lowercase'],
  },
  { id: 'emailLabel', type: 'label', label: 'Email Label', vyxAllowSelection: true },
  { id: 'link', type: 'link', label: 'Link control', partial: 'test-link-control.html' },
  {
    id: 'businessDetails',
    type: 'propertysheet',
    label: 'Business Details',
    data: [
      {
        id: 'quantity',
        type: 'typedrange',
        label: 'Quantity Details',
        data: { type: units },
        defaults: { type: 'unit', userMin: 100, userMax: 200 },
      },
      keywords('keywords'),
      { id: 'more', type: 'propertysheet', label: 'More', data: [keywords('keywords')] },
    ],
  },
  { id: 'creationDate', type: 'typedrange', label: 'Creation Date', data: { type: [{ value: 'date', text: 'Date' }] } },
  { id: 'cities', type: 'checkboxgroup', label: 'Cities(Checkbox button)', data: cities, defaults: { varanasi: true, pune: true } },
  {
    id: 'creationDateWithTime',
    type: 'typedrange',
    label: 'Creation Date with Time',
    data: { type: [{ value: 'datetime-local', text: 'Date and time' }] },
    defaults: { type: 'datetime-local', ...dayBefore() },
  },
  {
    id: 'specification',
    type: 'typedrange',
    label: 'Quantity',
    data: { type: ['unit', 'date', 'pair', 'dozen'].map((value) => ({ value, text: value })) },
    defaults: { type: 'pair', userMin: 100, userMax: 200 },
  },
  { id: 'city', type: 'radio', label: 'City(Radio button)', data: cities, defaults: 'varanasi' },
  { id: 'status', type: 'switch', label: 'Status(Checkbox)', defaults: true },
  {
    id: 'currencyId',
    type: 'select',
    label: 'Currency Readonly',
    readonly: true,
    source: { data: ['inr', 'gbp', 'usd'].map((id) => ({ id, label: id.toUpperCase() })) },
    textField: 'label',
    defaults: 'gbp',
  },
  {
    id: 'currency',
    type: 'select',
    label: 'Currency ',
    notnull: true,
    source: { data: ['INR', 'GBP', 'USD'].map((value) => ({ text: value, value })) },
    valueField: 'value',
    defaults: 'USD',
  },
  {
    id: 'countryID',
    type: 'select',
    label: 'country ID',
    source: { url: '/common/countries-list' },
    textField: 'countryName',
    valueField: 'countryId',
    defaults: '116',
  },
  { id: 'test', type: 'text', label: 'test', path: 'test.key', defaults: 'welcome' },
]

export const galleryValues = (): Record<string, unknown> => ({
  email: 'office@example.com',
  emailLabel: 'office@example.com',
  day2: { attType: 'P', workingHrs: 8, overtimeHrs: 2 },
  recordsetLocal: [
    { note: 'First', kids: [{ name: 'Asha' }, { name: 'Ravi' }] },
    { note: 'Second' },
    { note: 'Third' },
    { note: 'Fourth' },
  ],
  businessDetails: { keywords: 'given' },
  cities: { kolkata: true },
  city: 'pune',
  status: false,
  currency: { text: 'INR', value: 'INR' },
  countryID: { countryId: 116 },
  specification: { type: 'dozen' },
  test: { key: 'given' },
})
