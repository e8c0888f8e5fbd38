export interface IconEntry {
  name: string
  /** The URL of a picture. Icons from the icon font have none. */
  path?: string
}

/** The icons that are stored as pictures. */
export const staticIconsList: IconEntry[] = [
  '/static/icon/shop.png',
  '/static/icon/profile.png',
  '/static/icon/search.png',
  '/static/icon/search-black.png',
  '/static/icon/device.png',
  '/static/icon/notification.png',
  '/static/icon/home.png',
  '/static/top/shop.png',
  '/static/top/pet.png',
  '/static/top/reminder.png',
  '/static/top/plant-knowledge.png',
  '/static/yuan/intimacy.png',
  '/static/yuan/mood.png',
  '/static/yuan/appetite.png',
  '/static/cat/1.png',
  '/static/cat/1.jpg',
  '/static/cat/2.png',
  '/static/cat/bumu.png',
  '/static/cat/buou.png',
  '/static/cat/cat2.png',
].map((path) => ({ name: path.split('/').at(-1)!, path }))
