/** What customers are billed for the work of a month. */
export { generateInvoices } from './generate-invoices'
