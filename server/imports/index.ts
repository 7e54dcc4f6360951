/** Records from spreadsheets: the template of a folder, and the upload. */
export { forgetUpload, uploadResult } from './results'
export { folderTemplate } from './template'
export { startUpload } from './upload'
