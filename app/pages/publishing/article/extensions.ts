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

const TOPIC_COLOUR = /color:\s*(#2196f3|rgb\(33, ?150, ?243\))/i

/** One thing that is there or not: whoever deletes a letter of it deletes it whole. Its colour tells it from text. */
const Topic = Node.create({
  name: 'topic',
  group: 'inline',
  inline: true,
  atom: true,
  selectable: false,
  addAttributes: () => ({
    name: { parseHTML: (span: HTMLElement) => span.textContent.trim().replace(/^[#＃]/, '') },
  }),
  parseHTML: () => [
    {
      tag: 'span[style]',
      getAttrs: (span) =>
        TOPIC_COLOUR.test(span.getAttribute('style')!) && /[^#＃\s]/.test(span.textContent) ? null : false,
    },
  ],
  renderHTML({ node }) {
    // A list of attributes would come out with the colour as `rgb()`, by which nobody knows a topic.
    const span = document.createElement('span')
    span.setAttribute('style', 'color: #2196f3;')
    span.textContent = `#${node.attrs.name}`
    return span
  },
  renderText: ({ node }) => `#${node.attrs.name}`,
})

const Picture = Image.extend({
  addAttributes: () => ({
    src: {},
    alt: { default: '图片' },
    width: {
      default: '100%',
      parseHTML: (image: HTMLElement) => image.getAttribute('width')?.match(/^([1-9]\d?|100)%$/)?.[0] ?? '100%',
    },
  }),
  parseHTML: () => [
    {
      tag: 'img[src]',
      getAttrs: (image) => (/^(https?:|blob:|\/)/i.test(image.getAttribute('src')!) ? null : false),
    },
  ],
})

/** All that an article can hold. Whatever else is pasted loses its form and keeps its words. */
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
  // Below a picture, a list or a quote one can always go on writing.
  TrailingNode.configure({ notAfter: ['paragraph', 'heading'] }),
  Placeholder.configure({ placeholder: '请输入正文' }),
]
