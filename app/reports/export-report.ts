import type { Services } from 'app/services'
import type { ListReportConfig } from 'core/utils/vyx-reports-core'

/** Lets the server make a file of the whole report, and hands it to the person. */
export async function exportReport(
  { device, http }: Services,
  config: ListReportConfig,
  exportParams: Record<string, unknown>,
): Promise<void> {
  const { url, file } = await http.post<{ url: string; file: string }>('/reports/export', {
    config,
    ctrlParams: { offset: 0 },
    exportParams,
  })
  await device.files.open(url, file)
}
