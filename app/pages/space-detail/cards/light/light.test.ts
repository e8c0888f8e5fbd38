/*
 * Exercises the light and back light cards through their buttons and slider, and compares the
 * screen with the property writes and toasts. `openLightCard()` opens a card in a space with
 * devices a and b. Replies to writes for device a can be replaced, which lets a test refuse a
 * command, accept it without effect or hold its answer back. Time is faked throughout, so delays
 * and retries pass only when a test advances the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { rgbToNumber } from '../../../../data/general/colours'
import { storage } from '../../../../shell/storage'
import { tapButton, unmountAll } from '../../../../testing/mount'
import { createDelayedReplies, createDeviceRecord, openCard, createTestSpace } from '../../device-link/testing'
import { toBackLightColor } from './useBackLight'
import { useLight } from './useLight'

/**
 * The key names device a, so a reply stored under it leaves writes to device b alone.
 */
const SET_A = 'POST /app-api/iot/device/a/property/set'
const REFUSED = { code: 1001, msg: '设备忙' }
const advanceTime = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  unmountAll()
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const LIT = {
  light_on: true,
  light_brightness: 30,
  light_color: 0xff0000,
  light_ctrl_sele_silent: 0,
  favorite_color_array: [0xffd700, 0x2255aa],
  favorite_color_index: 255,
  back_light_on: true,
  back_light_color: 0x112233,
  gateway_active: true,
}

async function openLightCard(id = 'light', values: Record<string, unknown> = {}) {
  const card = await openCard(
    id,
    { ...LIT, ...values },
    createTestSpace([createDeviceRecord('a'), createDeviceRecord('b')]),
  )
  // Device b differs from a in its brightness, 60 instead of 30.
  Object.assign(card.values.b, LIT, { light_brightness: 60 })
  const find = <Type extends HTMLElement>(selector: string) => card.host.querySelector<Type>(selector)!
  return {
    ...card,
    isOn: () => find('[role=switch]').ariaChecked === 'true',
    getBrightness: () => find('.number').textContent,
    // Returns the labels in document order. The selected device is a pressed button too, so it
    // comes before the lamp and the favourite colour in the expected lists.
    getPressedButtons: () =>
      [...card.host.querySelectorAll('[aria-pressed=true]')].map(({ textContent }) => textContent!.trim()),
    /** Moves the brightness slider, and releases it if `isReleased` is true. */
    async moveSlider(percent: number, isReleased = true) {
      // An `input` event stands for dragging and a `change` event for letting go. Only the second
      // one makes the card send the brightness.
      const input = find<HTMLInputElement>('input[type=range]')
      input.valueAsNumber = percent
      input.dispatchEvent(new Event('input'))
      if (isReleased) input.dispatchEvent(new Event('change'))
      await nextTick()
    },
  }
}

test('sends the brightness once when the slider is released, and keeps it on the screen for a while', async () => {
  const { moveSlider, getBrightness, getPropertyWrites, values, link } = await openLightCard()
  for (const percent of [40, 55, 70]) await moveSlider(percent, false)
  expect([getBrightness(), getPropertyWrites()]).toEqual(['亮度：70%', []])
  await moveSlider(70)
  expect(getPropertyWrites()).toEqual([['a', 'light_brightness', 70]])
  await advanceTime(1000)
  // The check 50 ms after the release has already found 70 and ended the resending. This later
  // change to 50 therefore causes no new write, and only tests how long the slider keeps its own
  // value: still at 9 seconds after the release, no longer at 10.
  values.a.light_brightness = 50
  link.refresh()
  await advanceTime(8000)
  expect(getBrightness()).toBe('亮度：70%')
  await advanceTime(1000)
  expect(getBrightness()).toBe('亮度：50%')
  expect(getPropertyWrites()).toHaveLength(1)
})

test('sends the brightness five more times if the device keeps reporting another one', async () => {
  const { moveSlider, replies, getPropertyWrites } = await openLightCard()
  // This reply accepts the command but leaves the reported brightness at 30. The first check comes
  // after 50 ms and five more follow at 200 ms each, so the sixth and last write is out well
  // before the 5 seconds end.
  replies[SET_A] = { code: 0 }
  await moveSlider(70)
  await advanceTime(5000)
  expect(getPropertyWrites()).toHaveLength(6)
})

test('tries three more times without an error message if the device cannot be reached', async () => {
  const { moveSlider, getBrightness, replies, getPropertyWrites, toasts } = await openLightCard()
  replies[SET_A] = REFUSED
  await moveSlider(70)
  // The writes go out at 0, 1, 2 and 3 seconds, and the fourth refusal ends the loop. At 9 seconds
  // the slider still holds its own value.
  await advanceTime(9000)
  expect(getPropertyWrites()).toHaveLength(4)
  expect([getBrightness(), toasts]).toEqual(['亮度：70%', []])
})

test.each<[string, (card: Awaited<ReturnType<typeof openLightCard>>) => unknown, unknown[][]]>([
  ['a newer brightness', ({ moveSlider }) => moveSlider(20), [['a', 'light_brightness', 20]]],
  ['another device', () => tapButton('设备b在线'), []],
  ['another lamp', () => tapButton('左灯'), [['a', 'light_ctrl_sele_silent', 1]]],
  ['leaving the page', unmountAll, []],
])('stops sending an old brightness after %s', async (_, act, laterWrites) => {
  const card = await openLightCard()
  const successReply = card.replies[SET_A]
  card.replies[SET_A] = REFUSED
  await card.moveSlider(70)
  // Half a second is in the middle of the 1-second wait before the first retry. If the action
  // didn't cancel that wait, 70 would be sent again, and now with success.
  await advanceTime(500)
  card.replies[SET_A] = successReply
  void act(card)
  await advanceTime(5000)
  expect(card.getPropertyWrites()).toEqual([['a', 'light_brightness', 70], ...laterWrites])
})

test('moves the switch immediately, and moves it back if the device rejects the command', async () => {
  const { isOn, replies, getPropertyWrites, toasts } = await openLightCard()
  await tapButton('灯光控制')
  expect([isOn(), getPropertyWrites()]).toEqual([false, [['a', 'light_on', false]]])
  await advanceTime(2000)
  expect(toasts.at(-1)).toEqual({ type: 'light', switchState: false })
  replies[SET_A] = REFUSED
  await tapButton('灯光控制')
  // Between the tap and the refusal the switch shows the wanted state. Advancing by 0 ms lets the
  // reply arrive, and the switch falls back to off with the device's own message.
  expect(isOn()).toBe(true)
  await advanceTime(0)
  expect([isOn(), toasts.at(-1)]).toEqual([false, { title: '设备忙', type: 'error', simple: true }])
})

test('shows the state of the selected lamp, and switches each lamp separately', async () => {
  const { replies, getPressedButtons, getBrightness, isOn, getPropertyWrites } = await openLightCard()
  await tapButton('灯光控制')
  const slow = createDelayedReplies()
  replies[SET_A] = slow.waitForReply
  await tapButton('左灯')
  expect(getPressedButtons()).toContain('左灯')
  await advanceTime(0)
  // The reply to choosing a lamp carries that lamp's values, and the card takes them over. The
  // light was turned off before, but this lamp reports that it is on.
  slow.sendReply(0, { code: 0, data: [{ light_on: true, light_brightness: 40, favorite_color_index: 1 }] })
  await advanceTime(0)
  expect([getBrightness(), isOn(), getPressedButtons()]).toEqual(['亮度：40%', true, ['设备a在线', '左灯', '收藏2']])
  // Tapping the selected lamp again sends nothing, so the writes below contain a single lamp
  // selection. The switch then sends false, because it starts from this lamp's state.
  await tapButton('左灯')
  await tapButton('灯光控制')
  expect(getPropertyWrites().slice(1)).toEqual([
    ['a', 'light_ctrl_sele_silent', 1],
    ['a', 'light_on', false],
  ])
})

test('sets a favourite colour, marks it and tracks it, but not if the device rejects it', async () => {
  const { replies, getPressedButtons, toasts, trackOperation, getPropertyWrites } = await openLightCard()
  await tapButton('收藏2')
  await advanceTime(0)
  // Labels count from 1 and the property from 0, so the second favourite is sent as index 1.
  expect([getPropertyWrites(), getPressedButtons()]).toEqual([
    [['a', 'favorite_color_index', 1]],
    ['设备a在线', '全部', '收藏2'],
  ])
  expect(toasts.at(-1)).toMatchObject({ title: '设置成功', duration: 1000, centered: true })
  expect(trackOperation).toHaveBeenCalledExactlyOnceWith('light', 'preset', { preset_id: 1, preset_name: '收藏2' })

  replies[SET_A] = REFUSED
  await tapButton('收藏1')
  await advanceTime(0)
  // After the refusal the mark is back on the last colour that the device accepted, and the failed
  // attempt is not tracked.
  expect(getPressedButtons()).toContain('收藏2')
  expect(toasts.at(-1)).toMatchObject({ title: '设置失败' })
  expect(trackOperation).toHaveBeenCalledOnce()
})

test('replaces one favourite colour by sending the whole list', async () => {
  const home = createTestSpace()
  home.values.a = LIT
  const link = home.connectToDevices()
  const lamp = link.addCard({ id: 'light', supportsProduct: () => true })
  await link.setDevices(home.devices)
  // Uses the composable without a card, so nothing needs to be mounted.
  const { favorites, saveCustomColor } = useLight(lamp, { trackOperation: () => {}, openCustomColor: () => {} })
  await saveCustomColor('#FF0000', 0)
  await saveCustomColor('#00FF00', 1)
  // The second save must still contain the colour of the first one. A list built from the old
  // favourites would bring 0xffd700 back.
  expect(home.getPropertyWrites().at(-1)).toEqual(['a', 'favorite_color_array', [0xff0000, 0x00ff00]])
  expect(home.toasts.at(-1)).toMatchObject({ title: '颜色已保存', centered: true })
  home.replies[SET_A] = REFUSED
  await saveCustomColor('#0000FF', 1)
  expect(home.toasts.at(-1)).toMatchObject({ title: '保存失败' })
  expect(favorites.value).toEqual(['#FF0000', '#00FF00'])
})

test('sends colours from the colour sheet in order, and shows only errors', async () => {
  // Starts with a marked favourite, so that the test can see the mark disappear once a custom
  // colour is set.
  const { replies, getPressedButtons, toasts, getPropertyWrites } = await openLightCard('light', {
    favorite_color_index: 0,
  })
  await tapButton('自定义颜色')
  const slow = createDelayedReplies()
  replies[SET_A] = slow.waitForReply
  // The first colour is still waiting for its reply when the other two are tapped. Green replaces
  // yellow in the queue, so only red and green are sent.
  for (const color of ['#FF0000', '#FFFF00', '#00FF00']) {
    await tapButton(color)
    await advanceTime(500)
  }
  slow.sendReply(0, { code: 0 })
  await advanceTime(0)
  slow.sendReply(1, { code: 0 })
  await advanceTime(0)
  expect(getPropertyWrites().map(([, , value]) => value)).toEqual([0xff0000, 0x00ff00])
  expect([getPressedButtons(), toasts]).toEqual([['设备a在线', '全部'], []])
  // Yellow was never sent, but it still counts as a recent colour.
  expect(storage.get('pet_recent_colors')).toHaveLength(3)
  replies[SET_A] = REFUSED
  await tapButton('#0000FF')
  await advanceTime(500)
  expect(toasts).toEqual([{ title: '颜色设置失败', type: 'error', simple: true, duration: 1500 }])
})

test('sets the back light to a favourite colour, and marks it until the device reports another one', async () => {
  const { getPressedButtons, getPropertyWrites, values, link } = await openLightCard('backLight')
  await tapButton('收藏1')
  await advanceTime(0)
  // The favourite 0xffd700 counts as yellow, so red and green are multiplied by 1.1: 255 becomes
  // 280.5 and is capped at 255, 215 becomes 236.5 and is rounded to 237, which is 0xed. The card
  // also compares the converted colour, so the favourite is marked although the device holds
  // another number.
  expect([getPropertyWrites(), getPressedButtons()]).toEqual([
    [['a', 'back_light_color', 0xffed00]],
    ['设备a在线', '收藏1'],
  ])
  // This colour matches no favourite, neither directly nor after the conversion, so only the
  // device button stays pressed.
  values.a.back_light_color = 0x123456
  await advanceTime(10_000)
  link.refresh()
  await advanceTime(0)
  expect(getPressedButtons()).toEqual(['设备a在线'])
})

// The third colour is just inside the yellow range, since its blue is 59 and the limit is below
// 60. Its red and green of 250 become 275 and end at 255. The first colour has too little red and
// stays unchanged.
test.each([
  ['#2255AA', 0x2255aa],
  ['FFD700', 0xffed00],
  ['#FAFA3B', 0xffff3b],
  ['', 0],
])('converts "%s" to %i for the back light', (hex, value) => expect(rgbToNumber(toBackLightColor(hex))).toBe(value))
