import type { Plugin } from 'vite'

/** Lays the styles of the first pages into index.html: the first picture waits for one answer, not two. */
export function stylesInPage(): Plugin[] {
  const laidIn: string[] = []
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
            laidIn.push(name)
            return `<style>${String(styles.source).trim()}</style>`
          },
        )
      },
    },
    {
      // Files that load later ask for the styles that they build upon, and fail when there is no such file.
      name: 'styles-in-page:references',
      apply: 'build',
      generateBundle: {
        order: 'post',
        handler(_, bundle) {
          for (const file of Object.values(bundle)) {
            if (file.type !== 'chunk') continue
            for (const name of laidIn) file.code = file.code.replaceAll(`"${name}"`, `"${file.fileName}"`)
          }
        },
      },
    },
  ]
}
