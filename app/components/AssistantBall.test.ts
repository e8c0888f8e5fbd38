/*
 * Drives the floating ball with simulated touches and checks where it sits and when a click opens
 * a page. Both gestures use the same ball, so the second one starts from behind the edge, where
 * the first one left it.
 */
import { expect, test, vi } from 'vitest'
import { addNavigationGuard } from '../shell/page-stack'
import { mountComponent } from '../testing/mount'
import AssistantBall from './AssistantBall.vue'

const openedPages: string[] = []
addNavigationGuard((_, url) => {
  openedPages.push(url)
  return false
})

test('follows the finger, hides behind the edge of the screen, and opens the chat when tapped', async () => {
  const { host } = mountComponent(AssistantBall, { x: 100, y: 200 })
  const ball = host.querySelector('button')!
  vi.spyOn(ball, 'setPointerCapture').mockImplementation(() => {})
  const touch = (type: string, clientX: number, clientY = 210) =>
    ball.dispatchEvent(new PointerEvent(type, { clientX, clientY }))
  const getLeft = () => Math.round(ball.getBoundingClientRect().left)

  // The finger lands 10 px right of the ball's left edge and keeps that distance, so at 60 the
  // ball is at 50.
  touch('pointerdown', 110)
  touch('pointermove', 60)
  await vi.waitFor(() => expect(getLeft()).toBe(50))
  touch('pointermove', 10)
  touch('pointerup', 10)
  // A browser can send a click after a drag, too. It must not open the chat.
  ball.click()
  expect(openedPages).toEqual([])
  await vi.waitFor(() => expect(ball.getAnimations()).toHaveLength(1))
  ball.getAnimations()[0].finish()
  expect(getLeft()).toBeLessThan(0)

  touch('pointerdown', 10)
  // Moving by 3 px still counts as a tap.
  touch('pointermove', 13)
  touch('pointerup', 13)
  ball.click()
  expect(openedPages).toEqual(['/pagesB/user/customer-service/customer-service'])
})
