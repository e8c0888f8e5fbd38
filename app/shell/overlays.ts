import { shallowReactive } from 'vue'
import type { ApiResponse } from '../services/reply'
import { usePage } from './page'
import { topPage, type OpenPage } from './page-stack'

/**
 * Content and look of a toast. By default it is a dark pill with a text near the bottom of the screen. While the
 * keyboard is open, it is at the top, so that it doesn't cover the field that the user is editing.
 */
export interface ToastOptions {
  title?: string
  icon?: 'none' | 'success' | 'error'
  /** Milliseconds. With 0 or the type "loading" the toast stays until the next toast or `hideToast`. */
  duration?: number
  /** True if the page accepts no touches while the toast is visible. */
  mask?: boolean
  /** Shows a tile with an icon instead of the default pill. With `simple` or `centered` it only sets the colour. */
  type?: 'success' | 'error' | 'warning' | 'info' | 'loading' | 'light' | 'switch'
  /** True for a bar in the top right corner. */
  simple?: boolean
  /** True for a light box in the middle of the screen. */
  centered?: boolean
  /** Whether the icon of the types "light" and "switch" shows the state "on". */
  switchState?: boolean
}

/** Content of a dialog that asks the user to confirm something. */
export interface Question {
  title?: string
  /**
   * Text below the title. It may contain line breaks, and may be a getter if the text changes while the dialog is open.
   */
  content?: string
  icon?: string
  /** Colour of the dialog. Use "error" for actions that cannot be undone. */
  theme?: 'default' | 'primary' | 'success' | 'warning' | 'error'
  /** Text of the confirm button. It names the action, such as "删除" (delete). */
  confirmText?: string
  cancelText?: string
  showCancel?: boolean
  /** Text colours of the two buttons. */
  confirmColor?: string
  cancelColor?: string
  /** True if the user must tick a box before they can confirm. */
  check?: boolean
  /** When this returns true, the question is no longer needed. The dialog closes as if the user had cancelled. */
  isObsolete?: () => boolean
  /** False if a tap outside the dialog does not cancel it. */
  maskClosable?: boolean
  /**
   * Runs after the user has confirmed. The dialog shows a progress indicator and closes when the operation has
   * succeeded. If it fails, the dialog shows the reason and the user can try again.
   */
  onConfirm?: () => Promise<ApiResponse | void>
  /**
   * Error message for an operation that fails without a message of its own. `refused` is used instead if the backend
   * has replied with an error.
   */
  failed?: string
  refused?: string
}

/** The visible toast. `OverlayLayer` renders it above all pages. */
export const overlays = shallowReactive({ toast: null as ToastOptions | null })

/** A message that covers a page while something loads. */
interface LoadingMask {
  title: string
  page: OpenPage | undefined
}
const loadingMasks = shallowReactive(new Set<LoadingMask>())
/** Returns the loading message that covers the visible page, if there is one. */
export const findVisibleLoadingMask = (): LoadingMask | undefined =>
  [...loadingMasks].findLast(({ page }) => page === topPage())

/** An open dialog with a question. `PageQuestions` renders it on its page. */
export interface OpenQuestion {
  key: number
  page: OpenPage | undefined
  question: Question
  /** False while the dialog fades out. */
  isOpen: boolean
  closeQuestion: (isConfirmed: boolean) => void
}
let nextKey = 1
export const openQuestions = shallowReactive<OpenQuestion[]>([])

export interface SheetItem {
  text: string
  icon?: string
  /** True for an action that cannot be undone. */
  danger?: boolean
  disabled?: boolean
}
interface OpenSheet {
  page: OpenPage | undefined
  items: (string | SheetItem)[]
  chooseItem: (index: number) => void
}
export const openSheets = shallowReactive<OpenSheet[]>([])

/** Long toasts stay longer, so that users can read them. */
const READING_MS_PER_CHARACTER = 120

let toastTimer: ReturnType<typeof setTimeout> | undefined

/** Shows a toast. It replaces the previous one. */
export function showToast(options: ToastOptions): void {
  clearTimeout(toastTimer)
  overlays.toast = options
  const { type, simple, centered, title = '' } = options
  const { duration = Math.max(type || simple || centered ? 2000 : 1500, title.length * READING_MS_PER_CHARACTER) } =
    options
  if (duration && type !== 'loading') toastTimer = setTimeout(hideToast, duration)
}

export function hideToast(): void {
  clearTimeout(toastTimer)
  overlays.toast = null
}

/**
 * Shows a loading toast, which does not block the page. Call the returned function to hide it. That has no effect on
 * later toasts.
 */
export function showLoadingToast(title?: string): () => void {
  const spinner: ToastOptions = { type: 'loading', title, centered: !title }
  showToast(spinner)
  return () => void (overlays.toast === spinner && hideToast())
}

/** No loading toast is shown for operations that finish within this time, in ms. */
const LOADING_TOAST_DELAY_MS = 300

/** Waits for a promise, such as code that loads after a tap. Shows a loading toast if that takes longer. */
export async function withLoadingToast<Result>(running: Promise<Result>): Promise<Result> {
  let hide = () => {}
  const timer = setTimeout(() => (hide = showLoadingToast()), LOADING_TOAST_DELAY_MS)
  try {
    return await running
  } finally {
    clearTimeout(timer)
    hide()
  }
}

/**
 * Covers the visible page with a loading message until the returned function is called. The user can still leave the
 * page.
 */
export function showLoading(title: string): () => void {
  const loading = { title, page: topPage() }
  loadingMasks.add(loading)
  return () => void loadingMasks.delete(loading)
}

/**
 * Asks the user to confirm something in a dialog. Resolves to true if the user confirms and the operation, if there is
 * one, succeeds. If the page is closed first, the promise never resolves. Pages use `useAskUser` instead.
 */
export function askUser(question: Question, page = topPage()): Promise<boolean> {
  return new Promise((resolve) => {
    if (page?.isClosed) return
    const openQuestion: OpenQuestion = shallowReactive({
      key: nextKey++,
      page,
      question,
      isOpen: true,
      closeQuestion(isConfirmed) {
        openQuestion.isOpen = false
        resolve(isConfirmed)
      },
    })
    openQuestions.push(openQuestion)
  })
}

/**
 * Returns `askUser()` for the current component's page. The dialog then appears on that page, even if another page is
 * above it.
 */
export function useAskUser(): (question: Question) => Promise<boolean> {
  const page = usePage() ?? undefined
  return (question) => askUser(question, page)
}

/**
 * Lets the user choose from a list at the bottom of the screen. Resolves to the index of the item, or -1 if cancelled.
 */
export function showActionSheet(items: (string | SheetItem)[]): Promise<number> {
  return new Promise((resolve) => {
    const sheet: OpenSheet = {
      page: topPage(),
      items,
      chooseItem(index) {
        openSheets.splice(openSheets.indexOf(sheet), 1)
        resolve(index)
      },
    }
    openSheets.push(sheet)
  })
}
