import { NOTIFY_MESSAGE } from '../../services/endpoints/users'
import { request } from '../../services/request'

/**
 * Requests the number of all unread notices. This function has its own file, because the home tab needs nothing else
 * about notices and must load quickly.
 */
export const countUnreadNotices = () => request<number | null>({ url: NOTIFY_MESSAGE.GET_UNREAD_COUNT })
