import type { PetAdvice } from '../../data/ai/survey'

export type Recommendation = ReturnType<typeof toRecommendation>

/** A card for each piece of advice, whatever the backend left out. */
export const toRecommendation = ({ varietyId, name, score, reason, rank }: PetAdvice, index: number) => ({
  id: varietyId || index + 1,
  name: name || '未知宠物',
  score: score || 95 - 5 * index,
  reason: reason || '',
  rank: rank || index + 1,
})
