/** The folders with which a new business starts, in the order in which it receives them. */

import { advance } from './advance'
import { allocation } from './allocation'
import { arrears } from './arrears'
import { attendance } from './attendance'
import { attendancesheets } from './attendancesheets'
import { av } from './av'
import { blank } from './blank'
import { businessdocs } from './businessdocs'
import { businesspolicy } from './businesspolicy'
import { contacts } from './contacts'
import { contracts } from './contracts'
import { deductions } from './deductions'
import { devices } from './devices'
import { district } from './district'
import { employees } from './employees'
import { esiPolicyMap } from './esipolicymap'
import { groups } from './groups'
import { holidays } from './holidays'
import { inventoryAdjustments } from './inventoryadjustments'
import { invoices } from './invoices'
import { leaves } from './leaves'
import { media } from './media'
import { notifications } from './notifications'
import { orders } from './orders'
import { partners } from './partners'
import { payslips } from './payslips'
import { pendingtxns } from './pendingtxns'
import { photoevidence } from './photoevidence'
import { printTemplate } from './printtemplate'
import { products } from './products'
import { purchase } from './purchase'
import { quotations } from './quotations'
import { recruitment } from './recruitment'
import { reimbursements } from './reimbursements'
import { salarystructure } from './salarystructure'
import { salarystructuregroups } from './salarystructuregroups'
import type { StarterFolder } from './starter-folder'
import { svr } from './svr'
import { uploadData } from './uploaddata'

const catalogue = [
  blank,
  employees,
  partners,
  businessdocs,
  products,
  svr,
  recruitment,
  holidays,
  salarystructuregroups,
  salarystructure,
  contracts,
  allocation,
  attendance,
  attendancesheets,
  advance,
  reimbursements,
  arrears,
  deductions,
  payslips,
  invoices,
  orders,
  pendingtxns,
  notifications,
  quotations,
  inventoryAdjustments,
  purchase,
  media,
  printTemplate,
  leaves,
  uploadData,
  district,
  businesspolicy,
  esiPolicyMap,
  av,
  photoevidence,
]

export function starterFolders(): StarterFolder[] {
  return catalogue.map((make) => make())
}

/** Folders of kinds of their own, which every business has beside the catalogue. */
export function otherFolders(): StarterFolder[] {
  return [groups, devices, contacts].map((make) => make())
}
