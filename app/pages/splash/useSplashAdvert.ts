import { computed, ref, shallowRef } from 'vue'
import { listSplashAdverts, type AdvertRecord } from '../../data/users/advert'
import { ADVERT_LINK } from '../../data/general/codes'
import { WEB_PAGE } from '../../first-pages'
import { fillPath } from '../../services/fill-path'
import { $staticUrl } from '../../services/environment'
import { cacheImage, getCachedImageUrl } from '../../services/image-cache'
import { storage } from '../../shell/storage'

const PICTURE_KEY = 'splash_image_url'

/** The page of the app that an advert leads to; empty for none. */
function getAdvertTarget({ adLink = '', linkType }: AdvertRecord): string {
  if (linkType === ADVERT_LINK.ROUTE) return adLink
  if (linkType === ADVERT_LINK.WEB && /^https?:\/\//i.test(adLink)) return fillPath(WEB_PAGE, { url: adLink })
  return ''
}

/** Last time's picture stands at once; a new one takes its place as soon as the backend has told of it. */
export function useSplashAdvert() {
  const splashImage = ref(storage.get<string>(PICTURE_KEY) ?? '')
  const imageReady = ref(false)
  const adInfo = shallowRef<AdvertRecord | null>(null)
  /** Where a tap on the advert sends the user once the app moves on. */
  const tappedTarget = ref('')

  async function loadSplashAd() {
    const { data } = await listSplashAdverts().catch(() => ({ data: [] }))
    const [advert] = Array.isArray(data) ? data : []
    if (!advert) return
    adInfo.value = advert
    const url = $staticUrl(advert.adContent)
    if (!url) return
    if (url !== storage.get(PICTURE_KEY)) {
      storage.trySet(PICTURE_KEY, url)
      splashImage.value = url
    }
    cacheImage(url)
  }

  function handleAdClick() {
    if (adInfo.value) tappedTarget.value = getAdvertTarget(adInfo.value)
  }

  return {
    picture: computed(() => splashImage.value && getCachedImageUrl(splashImage.value)),
    imageReady,
    tappedTarget,
    loadSplashAd,
    handleAdClick,
  }
}
