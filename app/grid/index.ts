import { loadCode } from 'app/data/load-code'
import { type Component, defineAsyncComponent, h } from 'vue'
import { customizationOf } from './customizations'

/** The layout "vgrid" of a folder's list. */
export function sheetLayout(doctypeId: string): Component {
  const customization = customizationOf(doctypeId)
  return defineAsyncComponent(async () => {
    const [layout, loaded] = await loadCode(() => Promise.all([import('./grid-layout.vue'), customization()]))
    return (props: object) => h(layout.default, { ...props, customization: loaded } as never)
  })
}
