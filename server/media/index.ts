/** Files that people upload: kept, opened by those who may, shown as small pictures, and taken into Media. */
export { logoOf, nameToSave, openMedia } from './open-media'
export { mediaPicture, thumbnailOf } from './thumbnails'
export { keepUpload, noteLocation } from './upload'
