import type { Declaration, Plugin } from 'postcss'

const LENGTH = /(-?\d*\.?\d+)rpx\b/g

function replaceRpxLengths(declaration: Declaration) {
  if (declaration.value.includes('rpx')) {
    declaration.value = declaration.value.replace(LENGTH, 'calc($1 * var(--rpx))')
  }
}

/**
 * Adds the unit `rpx` to CSS: replaces `32rpx` by `calc(32 * var(--rpx))`. One rpx is 1/750 of the width of the screen.
 */
export const rpxPlugin = (): Plugin => ({ postcssPlugin: 'rpx', Declaration: replaceRpxLengths })
