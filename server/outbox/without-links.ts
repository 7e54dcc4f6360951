/**
 * A name that people chose, for a message in our name: without what phones turn into links. "Pay at evil.com" keeps its words,
 * "M.K. Guards" stays as it is.
 */
export const withoutLinks = (name: string): string =>
  name
    .replace(/\w+:\/\/|[@/\\]/g, ' ')
    .replace(/[.。．｡](?=[\p{L}\p{N}-]{2})/gu, ' ')
    .replace(/\+?\d(?:[\s().-]*\d){5,}/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
