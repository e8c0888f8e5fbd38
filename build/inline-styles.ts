import type { Plugin, Rolldown } from 'vite'

/**
 * Moves the stylesheet of the first pages into index.html, so that the browser can draw the first page without another
 * request.
 */
export function inlineStylesPlugin(): Plugin[] {
  const movedStylesheets: string[] = []

  function moveStylesheetsIntoPage(_: unknown, files: Rolldown.OutputBundle) {
    const page = files['index.html']
    if (page?.type !== 'asset') return
    page.source = String(page.source).replace(/<link rel="stylesheet"[^>]*href="\/([^"]+)">/g, (link, name: string) => {
      const styles = files[name]
      if (styles?.type !== 'asset') return link
      delete files[name]
      movedStylesheets.push(name)
      return `<style>${String(styles.source).trim()}</style>`
    })
  }

  /**
   * Removes the moved stylesheets from the scripts. A script with dynamic imports lists the stylesheets that must be
   * loaded first, and the import would fail if one of these files doesn't exist. So this function replaces the name of
   * the stylesheet by the name of the script, which is loaded already.
   */
  function removeMovedStylesheetsFromScripts(_: unknown, files: Rolldown.OutputBundle) {
    for (const file of Object.values(files)) {
      if (file.type !== 'chunk') continue
      for (const name of movedStylesheets) file.code = file.code.replaceAll(`"${name}"`, `"${file.fileName}"`)
    }
  }

  return [
    { name: 'styles-in-page', apply: 'build', enforce: 'post', generateBundle: moveStylesheetsIntoPage },
    {
      name: 'styles-in-page:references',
      apply: 'build',
      generateBundle: { order: 'post', handler: removeMovedStylesheetsFromScripts },
    },
  ]
}
