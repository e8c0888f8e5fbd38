import type { PetAdvice } from '../../data/ai/survey'

export type Recommendation = ReturnType<typeof toRecommendation>

/** Converts a recommendation of the AI into a card, with defaults for missing fields. */
export const toRecommendation = ({ varietyId, name, score, reason, rank }: PetAdvice, index: number) => ({
  id: varietyId || index + 1,
  name: name || '未知宠物',
  score: score || 95 - 5 * index,
  reason: reason || '',
  rank: rank || index + 1,
})
