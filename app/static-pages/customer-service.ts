import { assistants } from '../settings'
import { startChat } from './assistant'

void startChat({ title: 'Dorvane智能客服', botId: assistants.customerService.botId })
