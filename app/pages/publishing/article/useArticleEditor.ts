import { Editor, type EditorEvents } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { NodeSelection } from '@tiptap/pm/state'
import DOMPurify from 'dompurify'
import { onBeforeUnmount, onMounted, reactive, type Ref } from 'vue'
import { isLocalFile } from '../../../shell/files'
import { EXTENSIONS } from './extensions'

const toggleHeading = (editor: Editor) => editor.chain().focus().toggleHeading({ level: 1 }).run()
const changeToNormalText = (editor: Editor) => editor.chain().focus().setParagraph().run()
const toggleBold = (editor: Editor) => editor.chain().focus().toggleBold().run()
const toggleQuote = (editor: Editor) => editor.chain().focus().toggleBlockquote().run()
const insertDivider = (editor: Editor) => editor.chain().focus().setHorizontalRule().run()
const insertLineBreakAndDivider = (editor: Editor) => editor.chain().focus().setHardBreak().setHorizontalRule().run()
const toggleNumberedList = (editor: Editor) => editor.chain().focus().toggleOrderedList().run()
const toggleBulletList = (editor: Editor) => editor.chain().focus().toggleBulletList().run()
const FORMATS = {
  heading: toggleHeading,
  normal: changeToNormalText,
  bold: toggleBold,
  quote: toggleQuote,
  divider: insertDivider,
  'dashed-line': insertLineBreakAndDivider,
  'ordered-list': toggleNumberedList,
  'unordered-list': toggleBulletList,
}
export type Format = keyof typeof FORMATS

/** Keeps the space after a topic, even at the end of a line. */
const PARSE_OPTIONS = { preserveWhitespace: true } as const

/** Returns what the page shows about an article: its topics, its length and whether it has any content. */
function getTopicsAndLength(article: Node) {
  const tags = new Set<string>()
  let hasPicture = false
  article.descendants((node) => {
    if (node.type.name === 'topic') tags.add(node.attrs.name)
    if (node.type.name === 'image') hasPicture = true
  })
  const text = article.textBetween(0, article.content.size, '', ({ type, attrs }) =>
    type.name === 'topic' ? `#${attrs.name}` : '',
  )
  return { tags: [...tags], length: text.length, hasContent: hasPicture || !!text.trim() }
}

/**
 * Returns the topic that the user is typing: "#" and the word between it and the caret. Returns null if there is none.
 */
function findTypedTopic({ state: { selection } }: Editor) {
  const { $from, from, empty } = selection
  if (!empty || !$from.parent.isTextblock) return null
  const textBefore = $from.parent.textBetween(Math.max(0, $from.parentOffset - 21), $from.parentOffset, '', '\n')
  const word = textBefore.match(/[#＃]([^#＃\s]*)$/)?.[1]
  return word === undefined ? null : { from: from - word.length - 1, to: from, word }
}

/** Creates the rich-text editor of an article in the element `container`. */
export function useArticleEditor(container: Readonly<Ref<HTMLElement | null>>) {
  let editor: Editor
  const state = reactive({
    /** Increases with each change of the text. */
    version: 0,
    tags: [] as string[],
    /** Number of visible characters. */
    length: 0,
    hasContent: false,
    /** Formats of the text at the caret. */
    formats: [] as Format[],
    /** The topic that the user is typing, or null. */
    typedTopic: null as ReturnType<typeof findTypedTopic>,
    /** Width of the selected picture in percent, or "" if no picture is selected. */
    pictureWidth: '',
  })

  function updateTopicsAndLength() {
    const topicsAndLength = getTopicsAndLength(editor.state.doc)
    Object.assign(state, topicsAndLength, { version: state.version + 1, typedTopic: findTypedTopic(editor) })
  }
  function updateFormatsAndPictureWidth() {
    const { selection } = editor.state
    state.pictureWidth =
      selection instanceof NodeSelection && selection.node.type.name === 'image' ? selection.node.attrs.width : ''
    const formatStates: [Format, boolean][] = [
      ['heading', editor.isActive('heading')],
      ['bold', editor.isActive('bold')],
      ['quote', editor.isActive('blockquote')],
      ['ordered-list', editor.isActive('orderedList')],
      ['unordered-list', editor.isActive('bulletList')],
    ]
    state.formats = formatStates.filter(([, isActive]) => isActive).map(([name]) => name)
  }
  /** Updates `state` after the user has changed the text or moved the caret. */
  function updateStateAfterChange({ transaction }: EditorEvents['transaction']) {
    if (transaction.docChanged) updateTopicsAndLength()
    else if (state.typedTopic && editor.state.selection.to !== state.typedTopic.to) state.typedTopic = null
    updateFormatsAndPictureWidth()
  }

  function createEditor() {
    editor = new Editor({
      element: container.value!,
      extensions: EXTENSIONS,
      // Turns off shortcuts for formats, because "# " would start a heading instead of a topic.
      enableInputRules: false,
      enablePasteRules: false,
      editorProps: {
        attributes: { 'aria-label': '正文', role: 'textbox', 'aria-multiline': 'true' },
        transformPastedHTML: (html) => DOMPurify.sanitize(html),
        scrollMargin: { top: 20, right: 0, bottom: 60, left: 0 },
        scrollThreshold: { top: 0, right: 0, bottom: 40, left: 0 },
      },
      onTransaction: updateStateAfterChange,
    })
  }
  onMounted(createEditor)
  onBeforeUnmount(() => editor.destroy())

  /**
   * Changes all topics or pictures for which `shouldChange` returns true. Starts with the last one, because a change
   * moves the nodes after it.
   */
  function changeTopicsOrPictures(
    nodeType: 'topic' | 'image',
    shouldChange: (attributes: Record<string, string>) => boolean,
    changeNode: (transaction: Editor['state']['tr'], position: number) => unknown,
  ) {
    // The user may leave the page while the app is still looking for the pictures of a restored draft.
    if (editor.isDestroyed) return
    const { tr, doc } = editor.state
    const positions: number[] = []
    doc.descendants(
      (node, position) => void (node.type.name === nodeType && shouldChange(node.attrs) && positions.push(position)),
    )
    for (const position of positions.reverse()) changeNode(tr, position)
    if (positions.length) editor.view.dispatch(tr)
  }

  return {
    state,
    focus: () => editor.commands.focus(),
    getHtml: () => editor.getHTML(),
    /** Sets the initial text. It is not added to the undo history, so that "undo" doesn't empty the page. */
    setInitialHtml: (html: string) =>
      editor.chain().setMeta('addToHistory', false).setContent(html, { parseOptions: PARSE_OPTIONS }).run(),
    insertFormat: (format: Format) => FORMATS[format](editor),
    insertText: (text: string) => editor.chain().focus().insertContent({ type: 'text', text }).run(),

    /** Inserts a topic at the caret. Replaces the part of it that the user has already typed. */
    insertTopic(name: string) {
      const { to } = editor.state.selection
      const range = state.typedTopic ? { from: state.typedTopic.from, to: state.typedTopic.to } : { from: to, to }
      const topic = { type: 'topic', attrs: { name } }
      editor
        .chain()
        .focus()
        .insertContentAt(range, [topic, { type: 'text', text: ' ' }])
        .run()
    },
    removeTopic: (name: string) =>
      changeTopicsOrPictures(
        'topic',
        (attrs) => attrs.name === name,
        (tr, position) => {
          const isFollowedBySpace = /^\s/.test(tr.doc.resolve(position + 1).nodeAfter?.text ?? '')
          tr.delete(position, position + (isFollowedBySpace ? 2 : 1))
        },
      ),

    /**
     * Inserts a picture and moves the caret below it. Otherwise the picture would stay selected, and the next typed
     * letter would replace it.
     */
    insertPicture(src: string) {
      editor.chain().focus().setImage({ src }).run()
      const { to } = editor.state.selection
      if (!editor.state.doc.resolve(to).nodeAfter?.isTextblock)
        editor.commands.insertContentAt(to, { type: 'paragraph' })
      editor.commands.setTextSelection(to + 1)
    },
    /** Returns the paths of the pictures that are files on this phone. */
    getLocalPictures(): string[] {
      const paths: string[] = []
      editor.state.doc.descendants(({ attrs }) => void (isLocalFile(attrs.src ?? '') && paths.push(attrs.src)))
      return paths
    },
    replacePicture: (path: string, url: string) =>
      changeTopicsOrPictures(
        'image',
        ({ src }) => src === path,
        (tr, position) => tr.setNodeAttribute(position, 'src', url).setMeta('addToHistory', false),
      ),
    removePictures: (paths: string[]) =>
      changeTopicsOrPictures(
        'image',
        ({ src }) => paths.includes(src),
        (tr, position) => tr.delete(position, position + 1),
      ),
    setPictureWidth(width: string) {
      const { tr, selection } = editor.state
      editor.view.dispatch(tr.setNodeAttribute(selection.from, 'width', width))
    },
    removeSelectedPicture: () => editor.commands.deleteSelection(),
  }
}
