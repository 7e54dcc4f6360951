import { loadCode } from 'app/data/load-code'
import { latePart } from 'app/shell/late-part'
import { type Component, h } from 'vue'
import { customizationOf } from './customizations'

/** The layout "vgrid" of a folder's list. */
export function sheetLayout(doctypeId: string): Component {
  const customization = customizationOf(doctypeId)
  return latePart(async () => {
    const [layout, loaded] = await loadCode(() => Promise.all([import('./grid-layout.vue'), customization()]))
    return (props: object) => h(layout.default, { ...props, customization: loaded } as never)
  })
}
