/** The month for which a report is shown and filed. It begins with the present one; reports that do not ask for a month have none. */
import type { Services } from 'app/services'
import { type ListReportConfig, periodAsked, type ReportPeriod, reportTitle } from 'core/utils/vyx-reports-core'
import { formatBusinessDate } from 'core/utils/vyx-template'
import { computed, shallowReactive } from 'vue'

interface ChosenPeriod {
  period: ReportPeriod | undefined
  /** The definition with the choice, as requests need it. */
  readonly config: ListReportConfig
  readonly title: string
}

export function useChosenPeriod({ vyxShell }: Services, config: ListReportConfig): ChosenPeriod {
  const asked = periodAsked(config)
  const [month, year = ''] = formatBusinessDate(new Date().toISOString(), 'MM yyyy', vyxShell.getEnv().timezone).split(' ')
  const chosen: ChosenPeriod = shallowReactive({
    period: asked && { ...(asked === 'month' && { month }), year },
    get config() {
      return chosen.period ? { ...config, period: chosen.period } : config
    },
    get title() {
      return title.value
    },
  })
  const title = computed(() => reportTitle(chosen.config))
  return chosen
}
