import type { Plugin } from 'postcss'

const LENGTH = /(-?\d*\.?\d+)rpx\b/g

/** `32rpx` in a style becomes `calc(32 * var(--rpx))`: 1/750 of the screen's width. */
export const rpx = (): Plugin => ({
  postcssPlugin: 'rpx',
  Declaration(declaration) {
    if (declaration.value.includes('rpx')) {
      declaration.value = declaration.value.replace(LENGTH, 'calc($1 * var(--rpx))')
    }
  },
})
