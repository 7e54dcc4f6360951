/** What a new business receives, and what follows from changes to its modules and folders. Everything here only computes. */
export { deliveredDefinition, deliveredFolder, isDeliveredFolder } from './delivered-definition'
export { folderIdProblem } from './folder-id'
export { type FolderReferences, folderReferences } from './folder-references'
export { folderSwitchEdits, type ModuleChoice, moduleEdits } from './modules'
export { type NewBusiness, newBusiness } from './new-business'
export { yearSources } from './year-sources'
