import { shallowReactive } from 'vue'
import type { ApiResponse } from '../services/reply'
import { usePage } from './page'
import { topPage, type OpenPage } from './page-stack'

/**
 * A dark pill with a text, unless `type`, `simple` or `centered` ask for another look. It lies low on the screen, and
 * at the top while the keyboard is open: never over the field that it is about.
 */
export interface ToastOptions {
  title?: string
  icon?: 'none' | 'success' | 'error'
  /** Milliseconds; 0 and the type "loading" stay until the next toast or `hideToast`. */
  duration?: number
  /** Touches do not reach the page while it shows. */
  mask?: boolean
  /** A tile with a sign; with one of the next two the colour of its text or bar. */
  type?: 'success' | 'error' | 'warning' | 'info' | 'loading' | 'light' | 'switch'
  /** A bar at the top right. */
  simple?: boolean
  /** A light box in the middle. */
  centered?: boolean
  /** On or off, for "light" and "switch". */
  switchState?: boolean
}

export interface Question {
  title?: string
  /** A line break in it starts a new line. A getter may tell something else while the question stands. */
  content?: string
  icon?: string
  /** "error" for what cannot be undone. */
  theme?: 'default' | 'primary' | 'success' | 'warning' | 'error'
  /** Names the deed: "删除". */
  confirmText?: string
  cancelText?: string
  showCancel?: boolean
  /** Colours of the buttons' texts. */
  confirmColor?: string
  cancelColor?: string
  /** Confirming takes a tick first. */
  check?: boolean
  /** As soon as this is true there is nothing left to ask, and the question closes with a no. */
  isMoot?: () => boolean
  /** A tap beside the dialog says no, unless this is false. */
  maskClosable?: boolean
  /**
   * What is done once the user has confirmed. The dialog shows that it runs and closes when it has worked. When the
   * backend refuses, or it throws, the dialog stays with the reason, and the user may try again.
   */
  deed?: () => Promise<ApiResponse | void>
  /** The reason to show for a deed that failed without giving one; `refused` is the same for a refusal. */
  failed?: string
  refused?: string
}

/** What lies above the pages; drawn by `OverlayLayer`. */
export const overlays = shallowReactive({ toast: null as ToastOptions | null })

interface Loading {
  title: string
  page: OpenPage | undefined
}
const loadings = shallowReactive(new Set<Loading>())
/** What covers the page in front. */
export const loadingInFront = (): Loading | undefined => [...loadings].findLast(({ page }) => page === topPage())

/** A question on its page, where `PageQuestions` draws it. */
export interface OpenQuestion {
  key: number
  page: OpenPage | undefined
  question: Question
  /** False while it fades out. */
  isOpen: boolean
  answer: (confirmed: boolean) => void
}
let nextKey = 1
export const questions = shallowReactive<OpenQuestion[]>([])

export interface SheetItem {
  text: string
  icon?: string
  /** For what cannot be undone. */
  danger?: boolean
  disabled?: boolean
}
interface OpenSheet {
  page: OpenPage | undefined
  items: (string | SheetItem)[]
  choose: (index: number) => void
}
export const sheets = shallowReactive<OpenSheet[]>([])

/** Milliseconds for a character: what a refusal advises may be long. */
const TIME_TO_READ = 120

let toastTimer: ReturnType<typeof setTimeout> | undefined

/** One toast at a time: a new one replaces the old. */
export function showToast(options: ToastOptions): void {
  clearTimeout(toastTimer)
  overlays.toast = options
  const { type, simple, centered, title = '' } = options
  const { duration = Math.max(type || simple || centered ? 2000 : 1500, title.length * TIME_TO_READ) } = options
  if (duration && type !== 'loading') toastTimer = setTimeout(hideToast, duration)
}

export function hideToast(): void {
  clearTimeout(toastTimer)
  overlays.toast = null
}

/** The user goes on meanwhile. The returned function ends this toast, and no other. */
export function showSpinner(title?: string): () => void {
  const spinner: ToastOptions = { type: 'loading', title, centered: !title }
  showToast(spinner)
  return () => void (overlays.toast === spinner && hideToast())
}

/** Milliseconds; what comes sooner needs no word. */
const A_MOMENT = 300

/** For what a tap has asked for, such as code: shows that it is on its way when it does not come at once. */
export async function showComing<Result>(coming: Promise<Result>): Promise<Result> {
  let hide = () => {}
  const timer = setTimeout(() => (hide = showSpinner()), A_MOMENT)
  try {
    return await coming
  } finally {
    clearTimeout(timer)
    hide()
  }
}

/** Covers the page in front until the returned function is called. Whoever leaves that page need not wait. */
export function showLoading(title: string): () => void {
  const loading = { title, page: topPage() }
  loadings.add(loading)
  return () => void loadings.delete(loading)
}

/**
 * Asks on the page in front: true when the user has confirmed and the deed, if there is one, has worked. A question
 * goes with its page and is then never answered. Pages use `useAsk`.
 */
export function ask(question: Question, page = topPage()): Promise<boolean> {
  return new Promise((resolve) => {
    if (page?.gone) return
    const asked: OpenQuestion = shallowReactive({
      key: nextKey++,
      page,
      question,
      isOpen: true,
      answer(confirmed) {
        asked.isOpen = false
        resolve(confirmed)
      },
    })
    questions.push(asked)
  })
}

/** `ask` for the page that is being set up, also when another one lies over it by the time of the question. */
export function useAsk(): (question: Question) => Promise<boolean> {
  const page = usePage() ?? undefined
  return (question) => ask(question, page)
}

/** A sheet of choices: the index of the tapped one, -1 when dismissed. */
export function showActionSheet(items: (string | SheetItem)[]): Promise<number> {
  return new Promise((resolve) => {
    const sheet: OpenSheet = {
      page: topPage(),
      items,
      choose(index) {
        sheets.splice(sheets.indexOf(sheet), 1)
        resolve(index)
      },
    }
    sheets.push(sheet)
  })
}
