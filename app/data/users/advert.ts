import { AD } from '../../services/endpoints/users'
import { request } from '../../services/request'

export interface AdvertRecord {
  /** Address of the picture. */
  adContent: string
  /** A web address or a page of the app, as `linkType` says. */
  adLink?: string
  linkType?: number
}

/** The advert for the start of the app; readable signed out. */
export const listSplashAdverts = () =>
  request<AdvertRecord[]>({ url: AD.LIST, data: { adType: 1, limit: 1 }, skipAuth: true })
