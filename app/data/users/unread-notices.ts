import { NOTIFY_MESSAGE } from '../../services/endpoints/users'
import { request } from '../../services/request'

/** How many notices of every kind the user has not read yet. All that the home tab, which comes first, wants of them. */
export const countUnreadNotices = () => request<number | null>({ url: NOTIFY_MESSAGE.GET_UNREAD_COUNT })
