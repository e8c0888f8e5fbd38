/**
 * Counts the loaded pages of a list, to find out which page must be loaded next. When rows are removed, all later rows
 * move up. Some of them may then belong to a page that was loaded before, so that page must be loaded again.
 */
export function createPageCounter(pageSize: number) {
  /** Number of pages that are loaded without missing rows. */
  let completePages = 0
  /** Highest number of complete pages before rows were removed. */
  let pagesBeforeRemoval = 0
  /** Number of loaded rows that other users have deleted. It is not known which rows these are. */
  let deletedByOthers = 0

  /** Call this after the user has removed a row. `rowCount` is the number of rows that are left. */
  function recountPagesAfterRemoval(rowCount: number) {
    pagesBeforeRemoval = Math.max(pagesBeforeRemoval, completePages)
    completePages = Math.min(completePages, Math.floor(Math.max(0, rowCount - deletedByOthers) / pageSize))
  }

  return {
    getNextPageNumber: () => completePages + 1,
    /** Starts again after the first `rowCount` rows were loaded with one request. */
    resetToLoadedRows(rowCount: number) {
      completePages = Math.ceil(rowCount / pageSize)
      pagesBeforeRemoval = deletedByOthers = 0
    },
    addLoadedPage: () => void completePages++,
    updateAfterRemoval: recountPagesAfterRemoval,
    /** Call this when the total shows that other users have deleted rows. */
    recountPagesAfterRemovalByOtherUsers(removedCount: number, rowCount: number) {
      deletedByOthers += removedCount
      recountPagesAfterRemoval(rowCount)
    },
    /**
     * Whether the last page had been loaded before, and was loaded again because of a removal. If such a page has no
     * new rows, that is not the end of the list.
     */
    wasLastPageLoadedBefore: () => completePages <= pagesBeforeRemoval,
    /** Returns how many of the `rowCount` loaded rows still exist. */
    subtractRowsDeletedByOthers: (rowCount: number) => rowCount - deletedByOthers,
  }
}
