import type { IHeaderParams, IInnerHeaderComponent } from 'ag-grid-community'
import { closeOutline, funnelOutline } from 'ionicons/icons'

/** What a head needs to know of its column, asked anew whenever it is drawn. */
export interface HeadParams {
  label: string
  className?: string
  hint?: string
  /** What the list is narrowed to; nothing where the column has no filter. */
  filterText?(): string
  openFilter?(event: Event): void
  clearFilter?(): void
}

/** The name of a column with the way to its filter. What the list is narrowed to stands below; a tap brings all back. */
export class ColumnHead implements IInnerHeaderComponent {
  private readonly element = document.createElement('div')
  private head!: HeadParams

  init(params: IHeaderParams & HeadParams) {
    this.refresh(params)
  }

  getGui = () => this.element

  refresh(params: IHeaderParams & HeadParams): boolean {
    this.head = params
    this.draw()
    return true
  }

  private draw() {
    const { label, className = '', hint = '', filterText, openFilter, clearFilter } = this.head
    this.element.className = `column-head ${className}`
    this.element.title = hint || label
    const name = document.createElement('span')
    name.className = 'name'
    name.textContent = label
    this.element.replaceChildren(name)
    if (!openFilter) return
    this.element.append(button('open-filter', `Filter ${label}`, funnelOutline, openFilter))
    const text = filterText?.()
    if (!text) return
    const value = button('filter-value', `Show all again: ${label} ${text}`, closeOutline, () => clearFilter?.())
    value.prepend(text)
    this.element.append(value)
  }
}

/** A click or a tap on it is none on the head, which would sort. */
function button(className: string, label: string, icon: string, work: (event: Event) => void): HTMLButtonElement {
  const element = document.createElement('button')
  const sign = document.createElement('ion-icon')
  Object.assign(element, { type: 'button', className, title: label })
  element.setAttribute('aria-label', label)
  sign.setAttribute('icon', icon)
  sign.setAttribute('aria-hidden', 'true')
  element.append(sign)
  for (const type of ['touchstart', 'touchend']) element.addEventListener(type, (event) => event.stopPropagation(), { passive: true })
  element.addEventListener('click', (event) => {
    event.stopPropagation()
    work(event)
  })
  return element
}
