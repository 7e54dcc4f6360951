import { loadCode } from 'app/data/load-code'
import { latePart } from 'app/shell/late-part'

/** The layout "grid" of a folder's list: a table with groups and sums. */
export const tableLayout = latePart(() => loadCode(() => import('./tabular-report.vue')).then((part) => part.default))
