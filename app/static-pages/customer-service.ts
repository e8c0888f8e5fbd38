/*
 * Starts the chat at once; a `botId` in the URL overrides the configured one.
 */
import { assistants } from '../settings'
import { startChat } from './assistant'

const { name, botId } = assistants.customerService
void startChat({ title: name, botId })
