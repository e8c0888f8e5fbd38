import { buildCompleteApp } from '../scripts/prepare.mjs'

/** Runs before the end-to-end tests. They need the built app, and choose pictures of the sample content as photos. */
export default buildCompleteApp
