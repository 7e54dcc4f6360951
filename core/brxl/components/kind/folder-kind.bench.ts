/** The longest menu, of a folder whose own transactions all have rules. */
import { createDoctypes } from 'core/lib/vyx-doctypes'
import { bench, describe } from 'vitest'
import { settings } from '../../testing/business'

const steps = Array.from({ length: 15 }, (_, index) => `step${index}`)
const txn = Object.fromEntries(steps.map((id) => [id, { id, permissions: 'env.employee.groups contains "team"' }]))
const bsettings = settings({ folders: { folder: { addressbook: { label: 'Contacts', txn } } } })
const ask = createDoctypes().queryDoctype({ businessId: 42, bsettings, env: { groups: ['admin', 'team'] } })

describe('the menu of a folder', () => {
  bench('appMenu', () => {
    ask('addressbook', [{ appMenu: 1 }])
  })
  bench('permittedTxns alone', () => {
    ask('addressbook', [{ permittedTxns: 1 }])
  })
})
