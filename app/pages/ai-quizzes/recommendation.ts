import type { PetAdvice } from '../../data/ai/survey'

export type Recommendation = ReturnType<typeof toRecommendation>

/** A card for each piece of advice, whatever the backend left out. */
export const toRecommendation = ({ varietyId, name, score, reason, rank }: PetAdvice, place: number) => ({
  id: varietyId || place + 1,
  name: name || '未知宠物',
  score: score || 95 - 5 * place,
  reason: reason || '',
  rank: rank || place + 1,
})
