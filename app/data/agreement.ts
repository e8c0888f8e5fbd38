export type AgreementType = 'privacy_agreement' | 'user_agreement'

export interface AgreementRecord {
  id: number
  type: AgreementType
  title: string
  /** HTML; clean it before it is drawn. */
  content: string
  version: string
  status: number
  effectiveAt: number
  updateTime: number
}
