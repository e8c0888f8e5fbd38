import { ADVERT_LINK } from '../app/data/codes'
import type { AdvertRecord } from '../app/data/advert'
import { API_ENDPOINTS } from '../app/services/endpoints'
import { type Area, ok, open } from './area'

const running: AdvertRecord[] = [
  {
    adContent: '/static/sample/advert/spring.jpg',
    adLink: '/pagesD/knowledge/category-list/category-list',
    linkType: ADVERT_LINK.ROUTE,
  },
]

export const adverts: Area = ({ api }) => {
  api.get(API_ENDPOINTS.AD.LIST, open, ({ input }) => ok(running.slice(0, input.number('limit'))))
}
