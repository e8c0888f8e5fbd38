import { computed, ref, shallowRef } from 'vue'
import { listSplashAdverts, type AdvertRecord } from '../../data/users/advert'
import { ADVERT_LINK } from '../../data/general/codes'
import { WEB_PAGE } from '../../first-pages'
import { fillPath } from '../../services/fill-path'
import { $staticUrl } from '../../services/environment'
import { cacheImage, getCachedImageUrl } from '../../services/image-cache'
import { storage } from '../../shell/storage'

const PICTURE_KEY = 'splash_image_url'

/** Returns the path of the page that an advert links to, or "". */
function getAdvertTarget({ adLink = '', linkType }: AdvertRecord): string {
  if (linkType === ADVERT_LINK.ROUTE) return adLink
  if (linkType === ADVERT_LINK.WEB && /^https?:\/\//i.test(adLink)) return fillPath(WEB_PAGE, { url: adLink })
  return ''
}

/** The advert on the splash screen. The last one is shown immediately, until the backend sends a new one. */
export function useSplashAdvert() {
  const splashImage = ref(storage.get<string>(PICTURE_KEY) ?? '')
  const imageReady = ref(false)
  const adInfo = shallowRef<AdvertRecord | null>(null)
  /** Path of the page that opens after the splash screen, because the user has tapped the advert. */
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
