/*
 * Loads the page's styles, then swaps its emoji for pictures once.
 */
import '../styles/tokens.css'
import '../styles/base.css'
import '../styles/parts.css'
import './web-page.css'
import './index.css'
import { replaceEmojiWithImages } from './emoji'

replaceEmojiWithImages(document.body)
