import { Node, type Extensions } from '@tiptap/core'
import { Blockquote } from '@tiptap/extension-blockquote'
import { Bold } from '@tiptap/extension-bold'
import { Document } from '@tiptap/extension-document'
import { HardBreak } from '@tiptap/extension-hard-break'
import { Heading } from '@tiptap/extension-heading'
import { HorizontalRule } from '@tiptap/extension-horizontal-rule'
import { Image } from '@tiptap/extension-image'
import { BulletList, ListItem, ListKeymap, OrderedList } from '@tiptap/extension-list'
import { Paragraph } from '@tiptap/extension-paragraph'
import { Text } from '@tiptap/extension-text'
import { Placeholder, TrailingNode, UndoRedo } from '@tiptap/extensions'

const TOPIC_COLOR = /color:\s*(#2196f3|rgb\(33, ?150, ?243\))/i

/**
 * Returns null if an element of the HTML is a topic, or false if it isn't. The editor expects these values from
 * `getAttrs`.
 */
const rejectUnlessTopic = (span: HTMLElement) =>
  TOPIC_COLOR.test(span.getAttribute('style')!) && /[^#＃\s]/.test(span.textContent) ? null : false

/**
 * A topic in the text of an article, such as "#cats". Deleting one of its letters deletes the whole topic. In HTML, a
 * topic is recognised by its text colour.
 */
const Topic = Node.create({
  name: 'topic',
  group: 'inline',
  inline: true,
  atom: true,
  selectable: false,
  addAttributes: () => ({
    name: { parseHTML: (span: HTMLElement) => span.textContent.trim().replace(/^[#＃]/, '') },
  }),
  parseHTML: () => [{ tag: 'span[style]', getAttrs: rejectUnlessTopic }],
  renderHTML({ node }) {
    // Sets the style as text, because the editor would change the colour to `rgb()`. Other programs recognise a topic
    // by `#2196f3`.
    const span = document.createElement('span')
    span.setAttribute('style', 'color: #2196f3;')
    span.textContent = `#${node.attrs.name}`
    return span
  },
  renderText: ({ node }) => `#${node.attrs.name}`,
})

/** Returns the width of a picture in percent, or "100%" if the HTML contains no valid width. */
const readPictureWidth = (image: HTMLElement) => image.getAttribute('width')?.match(/^([1-9]\d?|100)%$/)?.[0] ?? '100%'

/** Returns null if the editor can show the picture, or false, so that the picture is removed. */
const rejectUnlessPictureUrl = (image: HTMLElement) =>
  /^(https?:|blob:|\/)/i.test(image.getAttribute('src')!) ? null : false

const Picture = Image.extend({
  addAttributes: () => ({
    src: {},
    alt: { default: '图片' },
    width: { default: '100%', parseHTML: readPictureWidth },
  }),
  parseHTML: () => [{ tag: 'img[src]', getAttrs: rejectUnlessPictureUrl }],
})

/** Defines what an article can contain. Other formatting is removed when text is pasted. */
export const EXTENSIONS: Extensions = [
  Document,
  Paragraph,
  Text,
  HardBreak,
  Heading,
  Bold,
  Blockquote,
  BulletList,
  OrderedList,
  ListItem,
  ListKeymap,
  HorizontalRule,
  Picture,
  Topic,
  UndoRedo,
  // Adds an empty paragraph after a picture, a list or a quote at the end, so that the user can continue writing.
  TrailingNode.configure({ notAfter: ['paragraph', 'heading'] }),
  Placeholder.configure({ placeholder: '请输入正文' }),
]
