import { expect, test } from 'vitest'
import { breadcrumbsOf, readViewStates, type ViewState } from './view-states'

/** "C" is a container, "F" a folder, "P" a page opened by path, "N" a folder without a type. */
const way = (steps: string): ViewState[] =>
  steps.split(' ').map((step) => (step.startsWith('P') ? { path: `${step}.html`, pageOptions: {} } : { folderId: step, pageOptions: {} }))
const typeOf = ({ folderId }: ViewState) => ({ C: 'folderContainer', F: 'folder' })[String(folderId ?? '')[0] ?? '']

test.each([
  ['C P F', 'C F'],
  ['C1 C2', 'C1 C2'],
  ['F P', 'F P'],
  ['P1 F P2', 'F P2'],
  ['C1 F C2', 'C1 F C2'],
  ['C P N', 'C P N'],
])('the way %s shows the breadcrumbs %s', (steps, shown) => {
  expect(breadcrumbsOf(way(steps), typeOf)).toEqual(way(shown))
})

test.each(['', 'undefined', '{"a":1}', '[{}, null, 3]', '[{"folderId":'])('a damaged store (%s) reads as no way', (text) => {
  expect(readViewStates(text)).toEqual([])
})
