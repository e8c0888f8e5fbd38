import type { PostRecord } from '../../data/community/post'
import { log } from '../../shell/log'

/** The first picture of a post; `media` is the JSON text of a list of addresses, or of records that hold one. */
export function coverOf({ id, media }: PostRecord): string | undefined {
  if (!media) return undefined
  try {
    const [first] = JSON.parse(media) as (string | { url?: string })[]
    return typeof first === 'object' ? first.url : first
  } catch (error) {
    log('warn', 'pages/favourites', `帖子 ${id} 的图片`, error)
  }
}
