import type { SpuRecord } from '../../../data/shop/product'
import { $staticUrl, mapStaticUrls } from '../../../services/environment'
import { SAMPLE_PICTURES } from './sample-product'

/** Returns the URLs of a product's pictures. For a product without pictures, returns sample pictures. */
export function getProductPictures({ sliderPicUrls, picUrl }: SpuRecord): string[] {
  const pictures = mapStaticUrls(sliderPicUrls)
  if (pictures.length) return pictures
  return picUrl ? [$staticUrl(picUrl)] : SAMPLE_PICTURES
}

const IMAGE_TAG = /<img\b[^>]*>/gi
const SOURCE_ATTRIBUTE = /\ssrc\s*=\s*(?:"([^"]*)"|'([^']*)')/i

/**
 * Separates a description in HTML into its text and the URLs of its pictures. The page shows the pictures below
 * the text.
 */
export function processRichText(html: unknown): { text: string; pictures: string[] } {
  if (typeof html !== 'string') return { text: '', pictures: [] }
  const imageSources = (html.match(IMAGE_TAG) ?? []).map((tag) => SOURCE_ATTRIBUTE.exec(tag))
  return {
    text: html.replace(IMAGE_TAG, '').trim(),
    pictures: imageSources.flatMap((source) => $staticUrl(source?.[1] ?? source?.[2]) || []),
  }
}
