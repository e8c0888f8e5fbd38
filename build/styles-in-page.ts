import type { Plugin } from 'vite'

/**
 * Moves the stylesheet of the first pages into index.html, so that the browser can draw the first page without another
 * request.
 */
export function inlineStylesPlugin(): Plugin[] {
  const movedStylesheets: string[] = []
  return [
    {
      name: 'styles-in-page',
      apply: 'build',
      enforce: 'post',
      generateBundle(_, bundle) {
        const page = bundle['index.html']
        if (page?.type !== 'asset') return
        page.source = String(page.source).replace(
          /<link rel="stylesheet"[^>]*href="\/([^"]+)">/g,
          (link, name: string) => {
            const styles = bundle[name]
            if (styles?.type !== 'asset') return link
            delete bundle[name]
            movedStylesheets.push(name)
            return `<style>${String(styles.source).trim()}</style>`
          },
        )
      },
    },
    {
      // Scripts that import others later contain lists of the files that these need. If a file in such a list doesn't
      // exist, the import fails. So this plugin replaces the moved stylesheet in the lists by the script itself.
      name: 'styles-in-page:references',
      apply: 'build',
      generateBundle: {
        order: 'post',
        handler(_, bundle) {
          for (const file of Object.values(bundle)) {
            if (file.type !== 'chunk') continue
            for (const name of movedStylesheets) file.code = file.code.replaceAll(`"${name}"`, `"${file.fileName}"`)
          }
        },
      },
    },
  ]
}
