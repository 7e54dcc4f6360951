/*
 * Checks which rules are reported as needing a field or an option. Settings go through `rulesWith`
 * or `rulesWithOption`, and the answers are compared as sentences such as "Close in Visits". The
 * tests on fields and on sharing use small samples built here; the one on options uses the
 * settings from `newBusinessArgs`.
 */
import { newBusinessArgs } from 'core/brxl/testing/new-business'
import { createDoctypes, rulesWith, rulesWithOption } from 'core/lib/vyx-doctypes'
import { sampleBusiness } from 'core/lib/vyx-doctypes/testing/business'
import { expect, test } from 'vitest'

const doctypes = createDoctypes()
/**
 * The label equals the id, so the expected sentences name the fields by id. Extra keys come last
 * and can replace the type.
 */
const field = (id: string, keys = {}) => ({ [id]: { type: 'text', label: id, ...keys } })
/**
 * Sorting frees the expectations from the order in which rules are collected. Capitals sort before
 * small letters, so 'Zones' stands before 'every'.
 */
const sentences = (rules: { folder: string; name: string }[]) => rules.map(({ folder, name }) => `${name} in ${folder}`).sort()

test('a field is needed by whoever names it, also through a picker, a loop, a link or a constraint', () => {
  const args = sampleBusiness({
    folders: {
      visits: {
        label: 'Visits',
        constraints: 'cons.unique("zone")',
        customField: {
          ...field('zone', { validExpr: 'zone != "x"' }),
          ...field('note', { visibleExpr: 'zone == "North"' }),
          ...field('other', { visibleExpr: 'note == "zone"' }),
          ...field('toBills', { type: 'link', dest: 'bills', inputs: 'zone = note' }),
          ...field('toVisits', { type: 'link', dest: 'visits', filters: 'zone = note' }),
        },
        txn: { close: { id: 'close', label: 'Close', actions: 'note = "a"; zone = "b"' }, open: { id: 'open', permissions: 'zon == 1' } },
      },
      bills: {
        label: 'Bills',
        customField: {
          ...field('visit', { type: 'docpicker', datasource: 'night' }),
          ...field('zone'),
          ...field('far', { visibleExpr: 'visit.zone == "North"' }),
          ...field('every', { visibleExpr: 'some(visit, [each], each.zone == "North")' }),
          ...field('own', { visibleExpr: 'zone == "North"' }),
          ...field('hides', { visibleExpr: 'some(visit, [visit], 1 == 1)' }),
        },
      },
    },
    resources: {
      datasource: { night: { label: 'Night visits', doctypeId: 'visits', filters: 'zone == {zone}' } },
      filter: {
        north: { title: 'North', doctypeId: 'visits', brixel: 'zone == "North"', orderBy: 'zone' },
        south: { title: 'South', doctypeId: 'visits', attributes: { customFields: { zone: 'South', note: null } } },
      },
      report: {
        zones: { title: 'Zones', dataSource: 'bills', projections: { cols: [{ header: 'Zone', expr: 'visit.zone' }] } },
        parts: {
          title: 'Parts',
          config: [{ title: 'One', dataSource: 'visits', projections: { cols: [{ header: 'Zone', expr: 'zone' }] } }],
        },
      },
    },
  })
  // `zone` is missing because its own validExpr does not count, and `other` because it holds
  // "zone" only as a text in quotes. `far` and 'Zones' reach the field through the picker, `every`
  // through the name that its loop gives to an entry. 'Constraints' names it in quotes, which
  // counts inside cons.unique.
  expect(sentences(rulesWith(doctypes, args)('visits', 'zone'))).toEqual([
    'Close in Visits',
    'Constraints in Visits',
    'Night visits in Data sources',
    'North in Visits',
    'Parts in Reports',
    'South in Visits',
    'Zones in Reports',
    'every in Bills',
    'far in Bills',
    'note in Visits',
    'toVisits in Visits',
  ])
  // In the link to bills, 'zone = note' fills `zone` of the bill from `note` of the visit, so its
  // left side belongs here. The picker `visit` is here because {zone} in the filter of its data
  // source is filled from the bill.
  expect(sentences(rulesWith(doctypes, args)('bills', 'zone'))).toEqual(['own in Bills', 'toBills in Visits', 'visit in Bills'])
  // The loop calls its entry by the name of the list itself; the list must still count as a use of
  // the field.
  expect(sentences(rulesWith(doctypes, args)('bills', 'visit'))).toContain('hides in Bills')
  // The view keeps `note` as null, and a value left empty asks for nothing.
  expect(sentences(rulesWith(doctypes, args)('visits', 'note'))).not.toContain('South in Visits')
})

test('an option is needed by who compares with it, assigns it or begins with it', () => {
  const args = newBusinessArgs()
  const needing = (option: string) => sentences(rulesWithOption(doctypes, args)('leaveStatus', option))
  expect(needing('approved')).toContain('Approve in Leaves')
  // An option can be needed through the `defaults` of a field as well as through the text of a
  // rule.
  expect(needing('created')).toEqual(expect.arrayContaining(['Approve in Leaves', 'Status in Leaves']))
  expect(needing('archived')).toEqual([])
  expect(sentences(rulesWithOption(doctypes, args)('partnerGroups', 'customers'))).toContain('Groups in Partners')
  // Another field of the same folder has an option of this name.
  expect(sentences(rulesWithOption(doctypes, args)('leaveType', 'approved'))).toEqual([])
})

test('a group of partners is needed by what is shared with it', () => {
  // `view` has null instead of a list of groups, so reading the shares must tolerate that.
  const txn = { list: { id: 'list', label: 'List', sharedGroups: ['buyers'] }, view: { id: 'view', sharedGroups: null } }
  const args = sampleBusiness({ folders: { visits: { label: 'Visits', txn } } })
  // Sharing is looked up only for the source 'partnerGroups', and the transaction is named by its
  // label.
  expect(sentences(rulesWithOption(doctypes, args)('partnerGroups', 'buyers'))).toEqual(['List in Visits'])
  expect(sentences(rulesWithOption(doctypes, args)('partnerGroups', 'suppliers'))).toEqual([])
})
