import type { ThingEvent } from '../../../data/device'
import type { Feedback, LinkHost } from '../device-link/types'

/** What the page's notices work with. */
export interface NoticeNeeds {
  feedback: Feedback
  place: LinkHost['place']
  /** The selected device's events; known only once its product is. */
  eventsMetadata: () => readonly ThingEvent[]
}

/** What the page asks of its notices: the device link reports here, the page says when a space has come. */
export interface PageNotices extends Pick<LinkHost, 'getEventConfig' | 'showMessagePopup'> {
  /** Reads the notices that this space had on earlier visits. */
  loadMessageQueue(): void
  /** Reads the messages kept for the page's pet. */
  loadMessageHistory(): void
}
