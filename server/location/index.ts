/** Where the firm's people work, who is on duty there, and where everybody is. */
export { dutiesOn } from './duties'
export { keepFixes } from './fixes'
export { createLiveTeam } from './live-team'
export { areaAround, areaOf, createPlaceSearch } from './places'
export { distancesOf, peopleNamed, routesOf } from './route-reports'
export { sitesOf } from './sites'
export { isSeenAt } from './track'
export { packTracks, sumsByDay, type TrackWindow, tracksOf } from './tracks'
