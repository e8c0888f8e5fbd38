import { buildAppWithAllPictures } from '../scripts/prepare.mjs'

/**
 * Vitest calls this function before the end-to-end tests. They need the built app and all sample pictures, because some
 * tests choose these pictures as photos.
 */
export default buildAppWithAllPictures
