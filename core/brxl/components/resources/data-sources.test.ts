import { expect, it } from 'vitest'
import { ask, settings } from '../../testing/business'

it.each([
  ['groups', { url: '/txn/list', service: 'vyxGroupsService', rowTemplateUrl: 'partials/groups-row.html' }],
  ['teams', { url: '/txn/list', service: 'vyxGroupsService', rowTemplateUrl: 'partials/groups-row.html' }],
  ['addressbook', { url: '/txn/list', service: 'vyxAddressbookService', rowTemplateUrl: 'partials/addressbook-row.html' }],
  ['devices', { url: '/devices/list', service: 'vyxDevicesService', rowTemplateUrl: 'partials/devices-row.html' }],
])('a select over the folder %s knows where its options come from', (doctypeId, expected) => {
  const customField = { choice: { type: 'select', label: 'Choice', datasource: 'choices' } }
  const bsettings = settings({
    folders: { folder: { visits: { templateId: 'tracking', customField }, teams: { templateId: 'groups' } } },
    resources: { datasource: { choices: { doctypeId } } },
  })
  expect(ask({ bsettings })('visits', 'customFields')[0].source).toEqual({ doctypeId, ...expected })
})
