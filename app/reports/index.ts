import { loadCode } from 'app/data/load-code'
import { defineAsyncComponent } from 'vue'

/** The layout "grid" of a folder's list: a table with groups and sums. */
export const tableLayout = defineAsyncComponent(() => loadCode(() => import('./tabular-report.vue')))
