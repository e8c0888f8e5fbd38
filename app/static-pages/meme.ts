import '../styles/tokens.css'
import './meme.css'
import { pictureAgents } from '../settings'

document.documentElement.dataset.agent = pictureAgents.stickers.agentId
