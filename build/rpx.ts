import type { Plugin } from 'postcss'

const LENGTH = /(-?\d*\.?\d+)rpx\b/g

/**
 * Adds the unit `rpx` to CSS: replaces `32rpx` by `calc(32 * var(--rpx))`. One rpx is 1/750 of the width of the screen.
 */
export const rpxPlugin = (): Plugin => ({
  postcssPlugin: 'rpx',
  Declaration(declaration) {
    if (declaration.value.includes('rpx')) {
      declaration.value = declaration.value.replace(LENGTH, 'calc($1 * var(--rpx))')
    }
  },
})
