import { NOTIFY_MESSAGE } from '../../services/endpoints/users'
import { request } from '../../services/request'

/** How many of the system's notices the user has not read yet. */
export const countUnreadNotices = () => request<number | null>({ url: NOTIFY_MESSAGE.GET_UNREAD_COUNT })
