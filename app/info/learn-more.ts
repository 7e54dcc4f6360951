import type { Config } from 'app/shell/config'

/** What the page tells, by the installations that show it: "pdn" the one for work, "dev" those for trying. */
export type LearnMore = Record<string, Section[] | undefined>

interface Section {
  title: string
  text: string
  /** Addresses by language. */
  videos?: Record<string, string | null>
}

interface Tile {
  language: string
  embedId: string
}

const languages = { en: 'English', hi: 'Hindi' }

export function sectionsFor(learnMore: LearnMore, { productionDomain, videoEmbedUrl, webServerBaseUrl }: Config) {
  const target = !productionDomain || webServerBaseUrl.includes(productionDomain) ? 'pdn' : 'dev'
  return (learnMore[target] ?? []).map(({ title, text, videos }) => ({ title, text, tiles: videoEmbedUrl ? tilesOf(videos) : [] }))
}

/** "https://videos.example/abc" is played as "abc". What has another form cannot be played. */
function tilesOf(videos: Section['videos'] = {}): Tile[] {
  return Object.entries(languages).flatMap(([code, language]) => {
    const embedId = /^https:\/\/[^/?#]+\/([^?#]+)$/.exec(videos[code] ?? '')?.[1]
    return embedId ? [{ language, embedId }] : []
  })
}
