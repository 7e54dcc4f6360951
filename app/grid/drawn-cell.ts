import type { ICellRendererComp, ICellRendererParams } from 'ag-grid-community'

/** What a column draws of its own. A cell that looks as before stays as it is, so that the browser has nothing to lay out. */
export class DrawnCell implements ICellRendererComp {
  private element!: HTMLElement

  init({ value }: ICellRendererParams) {
    this.element = elementOf(value)
  }

  getGui() {
    return this.element
  }

  refresh({ value }: ICellRendererParams): boolean {
    return this.element.isEqualNode(elementOf(value))
  }
}

/** A text stays a text. */
function elementOf(content: string | HTMLElement): HTMLElement {
  if (typeof content !== 'string') return content
  const element = document.createElement('span')
  element.textContent = content
  return element
}
