import { allGuides, guidesRead } from '../pets/guides'

/**
 * Animals whose guides are still to be written, one a line:
 * name | how much room, time, money and experience it needs, from 1 to 4 | what it gives | whom or what it bothers | about it
 */
const LINES = `
金毛寻回犬 | 4 4 4 2 | cuddle run play | allergy hair elders | 对谁都温柔，叼着球就能高兴一整天
`

const words = (text: string) => text.split(' ').filter(Boolean)

const WAITING = LINES.trim()
  .split('\n')
  .map((line) => {
    const [name, needs, gives, bothers, about] = line.split('|').map((part) => part.trim()) as [
      string,
      string,
      string,
      string,
      string,
    ]
    return { name, needs: words(needs).map(Number), gives: words(gives), bothers: words(bothers), about }
  })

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
  const described = allGuides().flatMap(({ name, summary, choice }) => {
    if (!choice) return []
    const { room, time, money, experience } = choice.needs
    return { ...choice, name, needs: [room, time, money, experience], about: summary.split('。')[0]! }
  })
  const isWaiting = ({ name }: Candidate) => !described.some((one) => one.name === name)
  return [...described, ...WAITING.filter(isWaiting)]
}
