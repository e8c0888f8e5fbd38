import { build } from '../scripts/prepare.mjs'

/** The walks go through the app as it ships. */
export default build
