import type { SpuRecord } from '../../../data/shop/product'
import { $staticUrl, mapStaticUrls } from '../../../services/environment'
import { SAMPLE_PICTURES } from './sample'

/** The gallery's pictures; a product without any shows those of the app. */
export function picturesOf({ sliderPicUrls, picUrl }: SpuRecord): string[] {
  const pictures = mapStaticUrls(sliderPicUrls)
  if (pictures.length) return pictures
  return picUrl ? [$staticUrl(picUrl)] : SAMPLE_PICTURES
}

const PICTURE = /<img\b[^>]*>/gi
const SOURCE = /\ssrc\s*=\s*(?:"([^"]*)"|'([^']*)')/i

/** A description's text as HTML, and its pictures, which stand below it. */
export function processRichText(html: unknown): { text: string; pictures: string[] } {
  if (typeof html !== 'string') return { text: '', pictures: [] }
  const sources = (html.match(PICTURE) ?? []).map((tag) => SOURCE.exec(tag))
  return {
    text: html.replace(PICTURE, '').trim(),
    pictures: sources.flatMap((source) => $staticUrl(source?.[1] ?? source?.[2]) || []),
  }
}
