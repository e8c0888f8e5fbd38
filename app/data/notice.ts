import { API_ENDPOINTS } from '../services/endpoints'
import { request } from '../services/request'

/** How many of the system's notices the user has not read yet. */
export const countUnreadNotices = () => request<number | null>({ url: API_ENDPOINTS.NOTIFY_MESSAGE.GET_UNREAD_COUNT })
