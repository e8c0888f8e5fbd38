import type { Plugin } from 'vite'

/** Lays the styles of the first pages into index.html: the first picture waits for one answer, not two. */
export const stylesInPage = (): Plugin => ({
  name: 'styles-in-page',
  apply: 'build',
  enforce: 'post',
  generateBundle(_, bundle) {
    const page = bundle['index.html']
    if (page?.type !== 'asset') return
    page.source = String(page.source).replace(/<link rel="stylesheet"[^>]*href="\/([^"]+)">/g, (link, name: string) => {
      const styles = bundle[name]
      if (styles?.type !== 'asset') return link
      delete bundle[name]
      return `<style>${String(styles.source).trim()}</style>`
    })
  },
})
