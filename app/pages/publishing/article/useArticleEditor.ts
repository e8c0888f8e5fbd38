import { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { NodeSelection } from '@tiptap/pm/state'
import DOMPurify from 'dompurify'
import { onBeforeUnmount, onMounted, reactive, type Ref } from 'vue'
import { isLocalFile } from '../../../shell/files'
import { EXTENSIONS } from './extensions'

const FORMATS = {
  heading: (editor: Editor) => editor.chain().focus().toggleHeading({ level: 1 }).run(),
  normal: (editor: Editor) => editor.chain().focus().setParagraph().run(),
  bold: (editor: Editor) => editor.chain().focus().toggleBold().run(),
  quote: (editor: Editor) => editor.chain().focus().toggleBlockquote().run(),
  divider: (editor: Editor) => editor.chain().focus().setHorizontalRule().run(),
  'dashed-line': (editor: Editor) => editor.chain().focus().setHardBreak().setHorizontalRule().run(),
  'ordered-list': (editor: Editor) => editor.chain().focus().toggleOrderedList().run(),
  'unordered-list': (editor: Editor) => editor.chain().focus().toggleBulletList().run(),
}
export type Format = keyof typeof FORMATS

/** The blank behind a topic belongs to the text, also at the end of a line. */
const PARSING = { preserveWhitespace: true } as const

/** What of the text the page around it shows. */
function lookAt(doc: Node) {
  const tags = new Set<string>()
  let hasPicture = false
  doc.descendants((node) => {
    if (node.type.name === 'topic') tags.add(node.attrs.name)
    if (node.type.name === 'image') hasPicture = true
  })
  const text = doc.textBetween(0, doc.content.size, '', ({ type, attrs }) =>
    type.name === 'topic' ? `#${attrs.name}` : '',
  )
  return { tags: [...tags], length: text.length, hasContent: hasPicture || !!text.trim() }
}

/** The sign and word right before the caret: somebody is looking for a topic. */
function topicBefore({ state: { selection } }: Editor) {
  const { $from, from, empty } = selection
  if (!empty || !$from.parent.isTextblock) return null
  const before = $from.parent.textBetween(Math.max(0, $from.parentOffset - 21), $from.parentOffset, '', '\n')
  const word = before.match(/[#＃]([^#＃\s]*)$/)?.[1]
  return word === undefined ? null : { from: from - word.length - 1, to: from, word }
}

/** The text of an article, written into `host`. */
export function useArticleEditor(host: Readonly<Ref<HTMLElement | null>>) {
  let editor: Editor
  const state = reactive({
    /** Grows with every change of the text. */
    version: 0,
    tags: [] as string[],
    /** Characters that a reader sees. */
    length: 0,
    hasContent: false,
    /** The formats at the caret. */
    formats: [] as Format[],
    /** The topic that is being typed. */
    typed: null as ReturnType<typeof topicBefore>,
    /** The width of the picture that is selected. */
    pictureWidth: '',
  })

  function follow(isChanged: boolean) {
    const { selection, doc } = editor.state
    if (isChanged) {
      Object.assign(state, lookAt(doc), { version: state.version + 1, typed: topicBefore(editor) })
    } else if (state.typed && selection.to !== state.typed.to) state.typed = null
    state.pictureWidth =
      selection instanceof NodeSelection && selection.node.type.name === 'image' ? selection.node.attrs.width : ''
    const marks: [Format, boolean][] = [
      ['heading', editor.isActive('heading')],
      ['bold', editor.isActive('bold')],
      ['quote', editor.isActive('blockquote')],
      ['ordered-list', editor.isActive('orderedList')],
      ['unordered-list', editor.isActive('bulletList')],
    ]
    state.formats = marks.filter(([, isActive]) => isActive).map(([name]) => name)
  }

  onMounted(() => {
    editor = new Editor({
      element: host.value!,
      extensions: EXTENSIONS,
      // "# " begins a topic here, no heading.
      enableInputRules: false,
      enablePasteRules: false,
      editorProps: {
        attributes: { 'aria-label': '正文', role: 'textbox', 'aria-multiline': 'true' },
        transformPastedHTML: (html) => DOMPurify.sanitize(html),
        scrollMargin: { top: 20, right: 0, bottom: 60, left: 0 },
        scrollThreshold: { top: 0, right: 0, bottom: 40, left: 0 },
      },
      onTransaction: ({ transaction }) => follow(transaction.docChanged),
    })
  })
  onBeforeUnmount(() => editor.destroy())

  /** Changes all nodes of a kind that fit, last one first so that the places of the others hold. */
  function changeNodes(
    kind: 'topic' | 'image',
    fits: (attrs: Record<string, string>) => boolean,
    change: (tr: Editor['state']['tr'], place: number) => unknown,
  ) {
    // A picture may arrive after the page has gone.
    if (editor.isDestroyed) return
    const { tr, doc } = editor.state
    const places: number[] = []
    doc.descendants((node, place) => void (node.type.name === kind && fits(node.attrs) && places.push(place)))
    for (const place of places.reverse()) change(tr, place)
    if (places.length) editor.view.dispatch(tr)
  }

  return {
    state,
    focus: () => editor.commands.focus(),
    getHtml: () => editor.getHTML(),
    /** As the text to begin with: no "undo" leads to the empty page before it. */
    setHtml: (html: string) =>
      editor.chain().setMeta('addToHistory', false).setContent(html, { parseOptions: PARSING }).run(),
    insertFormat: (format: Format) => FORMATS[format](editor),
    insertText: (text: string) => editor.chain().focus().insertContent({ type: 'text', text }).run(),

    /** In place of what was just typed of it, else at the caret. */
    insertTopic(name: string) {
      const { to } = editor.state.selection
      const place = state.typed ? { from: state.typed.from, to: state.typed.to } : { from: to, to }
      const topic = { type: 'topic', attrs: { name } }
      editor
        .chain()
        .focus()
        .insertContentAt(place, [topic, { type: 'text', text: ' ' }])
        .run()
    },
    removeTopic: (name: string) =>
      changeNodes(
        'topic',
        (attrs) => attrs.name === name,
        (tr, place) => {
          const isBlank = /^\s/.test(tr.doc.resolve(place + 1).nodeAfter?.text ?? '')
          tr.delete(place, place + (isBlank ? 2 : 1))
        },
      ),

    /** The caret stands below it afterwards: what is typed next would take the place of a selected picture. */
    insertPicture(src: string) {
      editor.chain().focus().setImage({ src }).run()
      const { to } = editor.state.selection
      if (!editor.state.doc.resolve(to).nodeAfter?.isTextblock)
        editor.commands.insertContentAt(to, { type: 'paragraph' })
      editor.commands.setTextSelection(to + 1)
    },
    /** Those that lie on this phone. */
    localPictures(): string[] {
      const paths: string[] = []
      editor.state.doc.descendants(({ attrs }) => void (isLocalFile(attrs.src ?? '') && paths.push(attrs.src)))
      return paths
    },
    replacePicture: (path: string, url: string) =>
      changeNodes(
        'image',
        ({ src }) => src === path,
        (tr, place) => tr.setNodeAttribute(place, 'src', url).setMeta('addToHistory', false),
      ),
    removePictures: (paths: string[]) =>
      changeNodes(
        'image',
        ({ src }) => paths.includes(src),
        (tr, place) => tr.delete(place, place + 1),
      ),
    setPictureWidth(width: string) {
      const { tr, selection } = editor.state
      editor.view.dispatch(tr.setNodeAttribute(selection.from, 'width', width))
    },
    removePicture: () => editor.commands.deleteSelection(),
  }
}
