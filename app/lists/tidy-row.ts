let holder: HTMLTemplateElement | undefined

/** Most records fill few of their fields: lines without a value would only push the others away. */
export function tidyRow(html: string): string {
  holder ??= document.createElement('template')
  holder.innerHTML = html
  for (const line of holder.content.querySelectorAll('.preview-template-row')) {
    const values = [...line.querySelectorAll('.preview-template-value')]
    if (values.length > 0 && values.every(isEmpty)) line.remove()
    else values.forEach(shorten)
  }
  for (const cell of holder.content.querySelectorAll('td')) sayYes(cell)
  holder.content.querySelectorAll('table').forEach(dropEmptyColumns)
  // A record without a name leaves the dash behind its number.
  for (const { firstChild: title } of holder.content.querySelectorAll('b:not(:has(*))'))
    if (title) title.textContent = title.textContent!.replace(/^(\[\s*\d+\s*\])\s*-\s*$/, '$1')
  return holder.innerHTML
}

/** A switch that is off says as much as one that was never set. */
const isEmpty = (value: Element) =>
  !value.querySelector('img') && !value.textContent!.replace(/[\w ]+: (---)?\s*$|---|^\s*false\s*$|[\s,-]+/g, '')

function dropEmptyColumns({ rows: [head, ...lines] }: HTMLTableElement) {
  for (let at = (head?.cells.length ?? 0) - 1; at >= 0; at--) {
    const isUsed = lines.some(({ cells }) => cells[at]?.textContent?.trim() || cells[at]?.querySelector('img'))
    if (!isUsed) for (const { cells } of [head!, ...lines]) cells[at]?.remove()
  }
}

/** A picked record that shows a single field needs no name for it: the line has a label. */
function shorten(value: Element) {
  const [only, ...others] = value.childNodes
  const picked = others.length === 0 && only?.nodeName === 'SPAN' && only.firstChild
  if (picked) picked.textContent = picked.textContent!.replace(/^\w+: /, '')
  if (only?.nodeType === Node.TEXT_NODE) only.textContent = only.textContent!.replace(/^\s*Name: /, '')
  sayYes(value)
}

function sayYes(value: Element) {
  const text = { true: 'Yes', false: '' }[value.textContent!.trim()]
  if (text !== undefined) value.textContent = text
}
