import type { PageQuery } from '../../services/reply'

/** Throws an error if the backend would reject the page number or the page size. */
export function validatePageQuery({ pageNo, pageSize }: PageQuery): void {
  if (!(pageNo >= 1)) throw new Error('pageNo 参数必需且必须 >= 1')
  if (!(pageSize >= 1 && pageSize <= 100)) throw new Error('pageSize 参数必需且必须在 1-100 之间')
}
