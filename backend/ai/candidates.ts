import { allGuides, guidesRead } from '../pets/guides'

export interface Candidate {
  name: string
  /** Room, time, money and experience, from 1 to 4. */
  needs: readonly number[]
  gives: readonly string[]
  bothers: readonly string[]
  /** A sentence without its full stop. */
  about: string
}

/** The animals that the pet choice may recommend, as their guides describe them. */
export async function readCandidates(): Promise<Candidate[]> {
  await guidesRead()
  return allGuides().flatMap(({ name, summary, choice }) => {
    if (!choice) return []
    const { room, time, money, experience } = choice.needs
    return { ...choice, name, needs: [room, time, money, experience], about: summary.split('。')[0]! }
  })
}
