import { loadCode } from 'app/data/load-code'
import { type Component, defineAsyncComponent, h } from 'vue'
import { customizationOf } from './customizations'

/** The layout "vgrid" of a folder's list. Nothing for a folder that has to open as a list. */
export function sheetLayout(doctypeId: string): Component | undefined {
  const customization = customizationOf(doctypeId)
  if (!customization) return undefined
  return defineAsyncComponent(async () => {
    const [layout, loaded] = await loadCode(() => Promise.all([import('./grid-layout.vue'), customization()]))
    return (props: object) => h(layout.default, { ...props, customization: loaded } as never)
  })
}
