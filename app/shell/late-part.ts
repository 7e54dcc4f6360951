import { type Component, defineAsyncComponent } from 'vue'
import MissingPart from './components/missing-part.vue'

/** A part of a page whose code comes when it is first shown. Where it does not come, the page says so. */
export const latePart = (loader: () => Promise<Component>) => defineAsyncComponent({ loader, errorComponent: MissingPart })
