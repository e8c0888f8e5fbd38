/**
 * How far a list that comes page by page is known without a gap. What is removed moves the others up, some of them
 * perhaps past the last page: the next one to ask for then begins before them.
 */
export function createReach(pageSize: number) {
  /** The last page that is there without a gap. */
  let page = 0
  /** The last one that was there before a removal. */
  let furthest = 0
  /** Rows on show that others may have removed: which they are is not known. */
  let vanished = 0

  /** After a removal here; `rows` are those on show. */
  function shrink(rows: number) {
    furthest = Math.max(furthest, page)
    page = Math.min(page, Math.floor(Math.max(0, rows - vanished) / pageSize))
  }

  return {
    next: () => page + 1,
    /** All rows up to so many have come in one answer. */
    begin(rows: number) {
      page = Math.ceil(rows / pageSize)
      furthest = vanished = 0
    },
    advance: () => void page++,
    shrink,
    /** After a removal by others. */
    shrinkUnseen(removed: number, rows: number) {
      vanished += removed
      shrink(rows)
    },
    /** Pages that had been there are asked for again: one without news doesn't end the list. */
    isCatchingUp: () => page <= furthest,
    /** How many rows on show are surely still there. */
    sure: (rows: number) => rows - vanished,
  }
}
