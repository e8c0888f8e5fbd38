/**
 * Counts the loaded pages of a list, to find out which page must be loaded next. When rows are removed, all later rows
 * move up. Some of them may then belong to a page that was loaded before, so that page must be loaded again.
 */
export function createPageCounter(pageSize: number) {
  /** Number of pages that are loaded without missing rows. */
  let completePages = 0
  /** How many pages had been loaded before rows were removed. Some of them must then be loaded a second time. */
  let pagesBeforeRemoval = 0
  /** Number of loaded rows that other users have deleted. It is not known which rows these are. */
  let deletedByOthers = 0

  /** Call this after the user has removed a row. `remainingRowCount` is the number of loaded rows without it. */
  function recountPages(remainingRowCount: number) {
    pagesBeforeRemoval = Math.max(pagesBeforeRemoval, completePages)
    completePages = Math.min(completePages, Math.floor(Math.max(0, remainingRowCount - deletedByOthers) / pageSize))
  }

  return {
    getNextPageNumber: () => completePages + 1,
    /** Starts to count again, because the list was loaded from its beginning and now has `loadedRowCount` rows. */
    restartPageCount(loadedRowCount: number) {
      completePages = Math.ceil(loadedRowCount / pageSize)
      pagesBeforeRemoval = deletedByOthers = 0
    },
    addLoadedPage: () => void completePages++,
    recountPages,
    /** Call this when other users have deleted rows that are loaded. */
    recountPagesWithoutDeletedRows(deletedRowCount: number, loadedRowCount: number) {
      deletedByOthers += deletedRowCount
      recountPages(loadedRowCount)
    },
    /**
     * Whether the last loaded page had been loaded before, and was needed again because rows were removed. Even if it
     * has no new rows, there may be more pages.
     */
    wasLastPageLoadedTwice: () => completePages <= pagesBeforeRemoval,
    /** Returns how many of the loaded rows other users have not deleted. */
    subtractDeletedRows: (loadedRowCount: number) => loadedRowCount - deletedByOthers,
  }
}
