/** A line that people wrote, without the addresses that mail programs turn into links. Numbers, dates and amounts stay. */
export const withoutAddresses = (line: string): string =>
  line
    .replace(/\w+:\/\/|@/g, ' ')
    .replace(/[.。．｡](?=\p{L}[\p{L}\p{M}\p{N}-])/gu, ' ')
    .replace(/\s+/g, ' ')
    .trim()

/**
 * A name that people chose, for a message in our name: without what phones turn into links. "Pay at evil.com" keeps its words,
 * "M.K. Guards" stays as it is.
 */
export const withoutLinks = (name: string): string =>
  withoutAddresses(name.replace(/\w+:\/\/|[/\\]/g, ' ').replace(/\+?\d(?:[\s().-]*\d){5,}/g, ' '))
