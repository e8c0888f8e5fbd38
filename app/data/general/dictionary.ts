/** One labelled value of a backend dictionary. */
export interface DictItem {
  label: string
  value: string
  /** Display hints as JSON text; may be empty or "null". */
  cssClass: string
}
