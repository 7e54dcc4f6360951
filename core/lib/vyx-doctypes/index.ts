/** The doctype library: the one door through which app and server ask what a folder is. */
export { askFolder } from 'core/brxl/components/ask-folder'
export { bindDoctypes } from 'core/brxl/components/per-library'
export { expressionProblem, type TextUse, useOfText } from 'core/brxl/components/resources/expression-problem'
export { newRecord, startValue } from 'core/brxl/components/resources/new-record'
export {
  type NamedRule,
  rulesIn,
  rulesWith,
  rulesWithGroup,
  rulesWithOption,
  viewsWith,
} from 'core/brxl/components/resources/settings-rules'
export {
  definitionProblem,
  keepUnlistedKeys,
  malformedName,
  reasonOf,
  type SettingType,
} from 'core/brxl/components/resources/stored-definitions'
export { isForPartner, type PermissionRule, permissionRule } from 'core/brxl/components/txns/permission-rule'
export { type ServerFunction, serverFunctions } from 'core/brxl/components/txns/server-functions'
export { writtenText } from 'core/brxl/components/written-texts'
export { isWrittenByServer, undeclaredValues } from 'core/brxl/templates/folders/starter-folders/undeclared-values'
export {
  deliveredDefinition,
  deliveredFolder,
  type FolderReferences,
  folderIdProblem,
  folderReferences,
  folderSwitchEdits,
  isDeliveredFolder,
  type ModuleChoice,
  moduleEdits,
  type NewBusiness,
  newBusiness,
  yearSources,
} from './business-setup'
export { argsOfRules, type CompiledFolder, compiledFolder } from './compiled-folder'
export { createDoctypes } from './create-doctypes'
export type * from './types'
