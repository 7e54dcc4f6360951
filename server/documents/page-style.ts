export interface PageOptions {
  /** Two records stand side by side on a sheet that lies on its side. */
  perPage?: 1 | 2
  landscape?: boolean
  paper?: 'A3' | 'A4'
}

/** The shorter and the longer side, in millimetres. */
const sides = { A3: [297, 420], A4: [210, 297] }

/** How records are laid on sheets. A longer record runs on, on the next sheet or in the next column. */
export function pageStyle({ perPage = 1, landscape = perPage === 2, paper = 'A4' }: PageOptions): string {
  return `
${hindiFont}
@page { size: ${paper} ${landscape ? 'landscape' : 'portrait'}; margin: 10mm 10mm 15mm }
html, body { margin: 0; padding: 0; font-family: Arial, sans-serif; font-size: 14px }
${perPage === 2 ? besideEachOther : 'section + section { break-before: page }'}`
}

/** What a line of a sheet has between the margins, in the pixels of a page. */
export function printedWidth({ perPage, landscape = perPage === 2, paper = 'A4' }: PageOptions): number {
  return Math.floor((sides[paper][landscape ? 1 : 0] - 20) * (96 / 25.4))
}

const besideEachOther = `
body { columns: 2; column-gap: 10mm; column-fill: auto }
section { zoom: 0.7 }
section + section { break-before: column }`

const machineFonts = { 400: ['Arial', 'Liberation Sans', 'DejaVu Sans'], 700: ['Arial Bold', 'Liberation Sans Bold', 'DejaVu Sans Bold'] }

/** Layouts are written in Arial. The letters of Hindi come from a font of our own, all others from the machine. */
const hindiFont = Object.entries(machineFonts)
  .map(
    ([weight, names]) => `
@font-face { font-family: Arial; font-weight: ${weight}; src: ${names.map((name) => `local("${name}")`).join(', ')} }
@font-face { font-family: Arial; font-weight: ${weight}; unicode-range: U+0900-097F, U+200C-200D, U+20B9, U+25CC;
  src: url(/fonts/noto-sans-devanagari-devanagari-${weight}-normal.woff2) }`,
  )
  .join('')
