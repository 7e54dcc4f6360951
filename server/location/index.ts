/** Where the firm's people work, and who is on duty there. */
export { type Duty, dutiesOn } from './duties'
export { type ClientLocation, sitesOf } from './sites'
