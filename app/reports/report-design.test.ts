import { createBusinessDoctypes } from 'app/data/business-doctypes'
import { newBusinessArgs } from 'core/brxl/testing/new-business'
import type { ListReportConfig } from 'core/utils/vyx-reports-core'
import { vyxUtility } from 'core/utils/vyx-utility'
import { expect, test } from 'vitest'
import { typeColumns, types } from './report-design'

test('what a salary register adds up can be added up in another way', () => {
  const doctypes = createBusinessDoctypes()(newBusinessArgs())
  const stored = doctypes.getBsettings<ListReportConfig>('resources', 'report').monthlyConsolidatedSalaryRegister!
  const register = vyxUtility.clone(stored)
  const gone = { expr: 'noSuchField.id', header: 'Gone', show: true }
  register.projections!.cols.push(gone)
  typeColumns(doctypes, doctypes.reportAliases('payslips'), register)
  const summed = register.projections!.cols.filter(({ agg }) => agg)
  expect(summed).toHaveLength(21)
  expect(summed.filter(({ type, op }) => !types[type ?? '']?.includes(op!))).toEqual([])
})
