/** The system tables that answer for themselves, without a folder of a business. */
import type { DoctypeFactory } from 'core/lib/vyx-doctypes'
import { createBusinessesDoctype } from './businesses/businesses-doctype'
import { createNotificationsDoctype } from './notifications/notifications-doctype'
import { createPayrollrulesDoctype } from './payrollrules/payrollrules-doctype'
import { createPendingtxnsDoctype } from './pendingtxns/pendingtxns-doctype'
import { createReportsDoctype } from './reports/reports-doctype'
import { createUsersDoctype } from './users/users-doctype'

export const doctypes: Record<string, DoctypeFactory> = {
  users: createUsersDoctype,
  businesses: createBusinessesDoctype,
  notifications: createNotificationsDoctype,
  pendingtxns: createPendingtxnsDoctype,
  reports: createReportsDoctype,
  payrollrules: createPayrollrulesDoctype,
}
