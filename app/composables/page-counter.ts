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

  /** Call this after the user has removed a row. `remainingRows` is the number of loaded rows without it. */
  function recountPagesAfterRemoval(remainingRows: number) {
    pagesBeforeRemoval = Math.max(pagesBeforeRemoval, completePages)
    completePages = Math.min(completePages, Math.floor(Math.max(0, remainingRows - deletedByOthers) / pageSize))
  }

  return {
    getNextPageNumber: () => completePages + 1,
    /** Starts to count again, because the list was loaded from its beginning and now has `loadedRows` rows. */
    restartPageCount(loadedRows: number) {
      completePages = Math.ceil(loadedRows / pageSize)
      pagesBeforeRemoval = deletedByOthers = 0
    },
    addLoadedPage: () => void completePages++,
    recountPagesAfterRemoval,
    /** Like `recountPagesAfterRemoval`, for rows that other users have deleted. */
    recountPagesAfterRemovalByOtherUsers(deletedRows: number, loadedRows: number) {
      deletedByOthers += deletedRows
      recountPagesAfterRemoval(loadedRows)
    },
    /**
     * Whether the last loaded page had been loaded before, and was needed again because rows were removed. Even if it
     * has no new rows, there may be more pages.
     */
    wasLastPageLoadedTwice: () => completePages <= pagesBeforeRemoval,
    /** Returns how many of the loaded rows other users have not deleted. */
    countExistingRows: (loadedRows: number) => loadedRows - deletedByOthers,
  }
}
