import { startApp } from 'app/testing/start-app'
import { expect, test } from 'vitest'
import { filterCachedRowset } from './local-filter'

const { services } = await startApp()

const marker = (longitude: number, latitude: number) => ({
  attributes: { customFields: { locationMarker: { features: [{ geometry: { coordinates: [[[longitude, latitude]]] } }] } } },
})
const rows = [
  { id: 1, name: 'Ravi (north)', status: 'accepted', groups: ['guards'], createdBy: 7, level: 5, ...marker(77.5946, 12.9716) },
  { id: 2, name: 'Asha', status: 'invited', groups: ['guards', 'admin'], createdBy: 8, level: '5', ...marker(77.5946, 12.9816) },
  { id: 3, name: 'R.vikant', status: 'departed', groups: [], createdBy: [{ id: 7, name: 'boss' }], isTracked: true, site: [{ id: 41 }] },
]

const cases: [what: string, filters: Record<string, unknown> | string, ids: number[]][] = [
  [
    'what only says which list it is',
    { doctypeId: 'addressbook', queryName: 'x', title: 'My view', orderBy: 'name', orderDir: 'asc' },
    [1, 2, 3],
  ],
  ['nothing, in each of its forms', { name: '', status: null, groups: [], attributes: {}, city: undefined }, [1, 2, 3]],
  ['a part of a text, in any case of letters', { name: 'RAVI' }, [1]],
  ['a pattern', { name: 'r.vi' }, [1, 3]],
  ['what is no pattern, as it stands', { name: '(' }, [1]],
  ['a member that the rows lack', { city: 'Pune' }, []],
  ['a number, also in a text', { level: 5 }, [1, 2]],
  ['a text never finds a number', { level: '5' }, [2]],
  ['a switch', { isTracked: true }, [3]],
  ['an element of a list', { groups: 'admin' }, [2]],
  ['a picked record', { site: [41] }, [3]],
  ['one of several values', { status: ['invited', 'departed'] }, [2, 3]],
  ['one of several values decides before what comes later', { status: ['invited', 'departed'], name: 'ravi' }, [1, 2, 3]],
  ['what comes before several values decides first', { name: 'ravi', status: ['invited', 'departed'] }, []],
  ['the first of several creators', { createdBy: [7, 8] }, [1, 3]],
  ['a creator and a text', { createdBy: [7], name: 'vikant' }, [3]],
  ['a place nearby', { currentLocation: { longitude: 77.5946, latitude: 12.9756 } }, [1]],
  ['an expression', { brixel: 'status == "accepted" or status == "invited"', name: 'a' }, [1, 2]],
  ['an expression alone', 'status == "accepted"', [1]],
  ['an expression, which leaves out what has nothing to compare', 'level < 6 or dateOfLeaving < today', [1, 2]],
  ['an expression that fails', 'nothing.at.all()', []],
  ['a blank expression', ' ', []],
]

test.each(cases)('finds by %s', (_what, filters, ids) => {
  expect(filterCachedRowset(services, filters, rows, 'addressbook').map(({ id }) => id)).toEqual(ids)
})

test('an expression that cannot be read is a failure', () => {
  expect(() => filterCachedRowset(services, 'status ==', rows, 'addressbook')).toThrow('compile error')
})
