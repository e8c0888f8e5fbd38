import { ADVERT_LINK } from '../../app/data/general/codes'
import type { AdvertRecord } from '../../app/data/users/advert'
import { AD } from '../../app/services/endpoints/users'
import { type RouteModule, ok, publicRoute } from '../core/routes'

const currentAdverts: AdvertRecord[] = [
  {
    adContent: '/static/sample/advert/spring.jpg',
    adLink: '/pagesD/knowledge/category-list/category-list',
    linkType: ADVERT_LINK.ROUTE,
  },
]

/** Route for the advertisements on the home tab. */
export const adverts: RouteModule = ({ api }) => {
  api.get(AD.LIST, publicRoute, ({ input }) => ok(currentAdverts.slice(0, input.number('limit'))))
}
