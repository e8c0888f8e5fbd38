import { buildAll } from '../scripts/prepare.mjs'

/** The walks go through the app as it ships, and choose sample pictures as photos. */
export default buildAll
