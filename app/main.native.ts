/** The start in a package for phones; in a browser `main.ts` is the start. */
import './styles/tokens.css'
import './styles/base.css'
import './styles/opening.css'

await import('./main.ts')
