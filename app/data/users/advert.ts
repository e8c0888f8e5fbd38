import { AD } from '../../services/endpoints/users'
import { request } from '../../services/request'

export interface AdvertRecord {
  /** The URL of the picture. */
  adContent: string
  /** The URL of a web page or the path of a page of the app, depending on `linkType`. */
  adLink?: string
  linkType?: number
}

/** Requests the advert that is shown when the app starts. The user doesn't have to be signed in. */
export const listSplashAdverts = () =>
  request<AdvertRecord[]>({ url: AD.LIST, data: { adType: 1, limit: 1 }, skipAuth: true })
