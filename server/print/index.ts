/** Records on paper: the preview's records, one PDF of many, and the mail that links to it. */
export { choicesIn } from './print-choices'
export { printPdf } from './print-pdf'
export { sendDocument } from './send-document'
