/** The utility library: one object, which expressions and stored templates see as well. Its modules export members only. */
import { applyFormat } from './apply-format'
import { alterBrixelByAst } from './brixel-rewrite'
import * as businessTime from './business-time'
import * as calendar from './calendar'
import * as factRules from './fact-rules'
import * as fieldHelpers from './field-helpers'
import { formatDate } from './format-date'
import * as logging from './logging'
import * as objects from './objects'
import * as positions from './positions'
import * as ranges from './ranges'
import * as recordPaths from './record-paths'

export const vyxUtility = {
  ...recordPaths,
  ...objects,
  ...calendar,
  ...businessTime,
  ...ranges,
  ...positions,
  ...logging,
  ...fieldHelpers,
  ...factRules,
  alterBrixelByAst,
  applyFormat,
  formatDate,
}
