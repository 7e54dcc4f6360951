/** A report on its way from the server, page by page. */
import { RequestError, readTimeout } from 'app/data/http'
import type { Services } from 'app/services'
import type { ListReportConfig, ReportRow } from 'core/utils/vyx-reports-core'
import { onScopeDispose, shallowReactive } from 'vue'

export const rowsPerPage = 100

/** What went wrong, in words: a heading where the definition is at fault, and the reason. */
export interface ReportFailure {
  title?: string
  message: string
}

interface ReportRun<Answer> {
  /** The page that was asked for last. */
  readonly page: number
  /** What came for it. While another page is on its way, the last one stays. */
  readonly answer: Answer | undefined
  /** The page that `answer` belongs to. */
  readonly shownPage: number
  readonly isLoading: boolean
  readonly failure: ReportFailure | undefined
  load(page: number): Promise<void>
  /** For another choice, such as a month: what is shown does not belong to it. */
  restart(): Promise<void>
}

/** `configOf` gives the definition of the moment. An answer that was overtaken does not count. */
export function createReportRun<Answer = ReportRow[]>({ http }: Services, configOf: () => ListReportConfig): ReportRun<Answer> {
  let asking: AbortController | undefined
  onScopeDispose(() => asking?.abort())

  const run = shallowReactive({
    page: 1,
    answer: undefined as Answer | undefined,
    shownPage: 1,
    isLoading: false,
    failure: undefined as ReportFailure | undefined,
    async load(page: number) {
      asking?.abort()
      const current = new AbortController()
      asking = current
      Object.assign(run, { page, isLoading: true, failure: undefined })
      const body = { config: configOf(), ctrlParams: { limit: rowsPerPage, offset: (page - 1) * rowsPerPage } }
      try {
        const answer = await http.post<Answer>('/reports/view', body, { signal: current.signal, timeout: readTimeout })
        if (asking === current) Object.assign(run, { answer, shownPage: page })
      } catch (failure) {
        if (asking === current) Object.assign(run, { answer: undefined, failure: failureOf(failure as Error) })
      }
      if (asking === current) run.isLoading = false
    },
    restart() {
      run.answer = undefined
      return run.load(1)
    },
  })
  return run
}

/** A refused definition says what is wrong with it. Everything else is no fault of the report. */
export function failureOf(failure: Error): ReportFailure {
  const isRefused = failure instanceof RequestError && failure.status === 422
  if (!isRefused) return { message: failure.message }
  const [title, ...reason] = failure.message.split('\n')
  return reason.length ? { title, message: reason.join('\n') } : { title: 'Invalid configuration', message: title! }
}

/** "Showing 101 - 200 of 482 records", or nothing where there is nothing to count. */
export function computeRecordsCount(page: number, rowCount = 0): string {
  if (!rowCount) return ''
  return `Showing ${(page - 1) * rowsPerPage + 1} - ${Math.min(page * rowsPerPage, rowCount)} of ${rowCount} records`
}
