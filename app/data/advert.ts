export const ADVERT_LINK = { WEB: 1, ROUTE: 2, NONE: 4 } as const

export interface AdvertRecord {
  /** Address of the picture. */
  adContent: string
  /** A web address or a page of the app, as `linkType` says. */
  adLink?: string
  linkType?: number
}
