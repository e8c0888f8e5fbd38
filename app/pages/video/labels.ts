/** Shortens a count to a text such as "415", "1.1k" or "2.3w". "w" stands for 10,000. */
export function formatCount(count: number): string {
  if (count >= 10_000) return `${(count / 10_000).toFixed(1)}w`
  if (count >= 1000) return `${(count / 1000).toFixed(1)}k`
  return String(count)
}
