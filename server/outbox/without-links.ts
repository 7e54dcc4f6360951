/** A line that people wrote, without the addresses that mail programs turn into links: "evil. com". Numbers, dates and amounts stay. */
export const withoutAddresses = (line: string): string =>
  line
    .replace(/\w+:\/\/|@/g, ' ')
    .replace(/[.。．｡](?=\p{L}[\p{L}\p{M}\p{N}-])/gu, '. ')
    .replace(/\s+/g, ' ')
    .trim()

/** A name that people chose, for a message in our name: also without the numbers that phones turn into links. "M/s. M.K. Guards" stays. */
export const withoutLinks = (name: string): string => withoutAddresses(name.replace(/\+?\d(?:[\s()./\\-]*\d){5,}|\d+(?:\.\d+){3}/g, ' '))
