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
      // A script with dynamic imports lists the stylesheets that must be loaded first. The stylesheet in index.html no
      // longer exists as a file, so the import would fail. This plugin replaces it in the lists by the script itself.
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
