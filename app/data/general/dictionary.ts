/** A value in a dictionary of the backend, with its label for users. */
export interface DictItem {
  label: string
  value: string
  /** Styles for the label as JSON text. Can be empty or "null". */
  cssClass: string
}
