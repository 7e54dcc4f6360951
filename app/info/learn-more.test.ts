import type { Config } from 'app/shell/config'
import { expect, test } from 'vitest'
import { sectionsFor } from './learn-more'

const config: Config = { appVersion: '1', webServerBaseUrl: 'https://app.brixholm.example', videoEmbedUrl: 'https://player.example' }

test.each([
  [undefined, 'For work'],
  ['brixholm.example', 'For work'],
  ['other.example', 'For trying'],
])('with the production domain %s it shows what is meant for this installation', (productionDomain, title) => {
  const learnMore = { pdn: [{ title: 'For work', text: '' }], dev: [{ title: 'For trying', text: '' }] }
  expect(sectionsFor(learnMore, { ...config, productionDomain }).map((section) => section.title)).toEqual([title])
})

test.each([
  [{ en: 'https://videos.example/abc', hi: 'https://videos.example/list/def', fr: 'https://videos.example/ghi' }, ['abc', 'list/def']],
  [{ en: 'https://videos.example/abc', hi: '' }, ['abc']],
  [{ en: null, hi: 'https://videos.example/' }, []],
  [{ en: 'javascript:alert(1)//x', hi: 'https://videos.example/watch?v=abc' }, []],
  [undefined, []],
])('of the videos %o it offers those that can be played', (videos, embedIds) => {
  const [section] = sectionsFor({ pdn: [{ title: '', text: '', videos }] }, config)
  expect(section!.tiles.map(({ embedId }) => embedId)).toEqual(embedIds)
})

test('without a player it offers no video', () => {
  const learnMore = { pdn: [{ title: '', text: '', videos: { en: 'https://videos.example/abc' } }] }
  expect(sectionsFor(learnMore, { ...config, videoEmbedUrl: undefined })[0]!.tiles).toEqual([])
})
