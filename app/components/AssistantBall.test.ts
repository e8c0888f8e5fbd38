import { expect, test, vi } from 'vitest'
import { guardNavigation } from '../shell/page-stack'
import { mountComponent } from '../testing/mount'
import AssistantBall from './AssistantBall.vue'

const opened: string[] = []
guardNavigation((_, url) => {
  opened.push(url)
  return false
})

test('it goes where it is carried, steps aside at an edge, and opens the chat when tapped', async () => {
  const { host } = mountComponent(AssistantBall, { x: 100, y: 200 })
  const ball = host.querySelector('button')!
  vi.spyOn(ball, 'setPointerCapture').mockImplementation(() => {})
  const touch = (type: string, clientX: number, clientY = 210) =>
    ball.dispatchEvent(new PointerEvent(type, { clientX, clientY }))
  const place = () => Math.round(ball.getBoundingClientRect().left)

  touch('pointerdown', 110)
  touch('pointermove', 60)
  await vi.waitFor(() => expect(place()).toBe(50))
  touch('pointermove', 10)
  touch('pointerup', 10)
  ball.click()
  expect(opened).toEqual([])
  await vi.waitFor(() => expect(ball.getAnimations()).toHaveLength(1))
  ball.getAnimations()[0].finish()
  expect(place()).toBeLessThan(0)

  touch('pointerdown', 10)
  touch('pointermove', 13)
  touch('pointerup', 13)
  ball.click()
  expect(opened).toEqual(['/pagesB/user/customer-service/customer-service'])
})
