import { afterEach, expect, test, vi } from 'vitest'
import { overlays, hideToast, openQuestions } from '../shell/overlays'
import { simulatedPhone } from '../shell/simulated-phone'
import { createPhotoFile } from '../testing/photo'
import { chooseImages, chooseVideo, getFileExtension, type ImageChoice, type VideoChoice } from './media-choice'

const MB = 1024 * 1024
const file = (name: string, megabytes = 0) => createPhotoFile(name, megabytes * MB)
const text = (name: string) => new File(['no picture'], name)
/** Creates a video that the browser can't play. */
const createUnplayableVideo = (megabytes: number) =>
  new File(['\0\0\0\x14ftypqt  ', new Uint8Array(megabytes * MB)], 'a.mov')
/** Path of a video of 20 seconds. */
const VIDEO_PATH = new URL('../components/video-player/wide.webm', import.meta.url).pathname
const loadVideo = async () => [new File([await (await fetch(VIDEO_PATH)).blob()], 'film.webm')]

afterEach(() => {
  Object.assign(simulatedPhone, { picks: null, platform: 'android' })
  simulatedPhone.permissions.album = true
  hideToast()
})

test.each([
  ['cat.JPG?x=1.png', 'jpg'],
  ['  猫．JPG ', 'jpg'],
  ['blob:https://app.test/1234', ''],
  ['cat', ''],
  [null, ''],
])('the extension of %s is "%s"', (name, ending) => expect(getFileExtension(name)).toBe(ending))

const KINDS = 'jpg/jpeg/png/heic'
test.each<[string, [string, number][], ImageChoice, { picked?: number; fails?: string; tip?: string }]>([
  [
    'one GIF of three files',
    [
      ['a.jpg', 1],
      ['b.gif', 1],
      ['c', 1],
    ],
    {},
    { picked: 2, tip: `已过滤1张，仅支持 ${KINDS}` },
  ],
  ['only a GIF', [['b.gif', 1]], {}, { fails: `仅支持 ${KINDS} 格式图片`, tip: `已过滤1张，仅支持 ${KINDS}` }],
  [
    'a GIF without continueOnError',
    [
      ['a.jpg', 1],
      ['b.gif', 1],
    ],
    { continueOnError: false, showTip: false },
    { fails: '存在不符合要求的图片，请重新选择' },
  ],
  [
    'an empty list of extensions',
    [['a.heic', 1]],
    { allowedExtensions: [] },
    { fails: '仅支持 jpg/jpeg/png 格式图片', tip: '已过滤1张，仅支持 jpg/jpeg/png' },
  ],
  [
    'a picture that is too large',
    [['a.jpg', 3]],
    { maxSize: 2 },
    { fails: '图片大小不能超过 2MB', tip: '已过滤1张，单图不超过2MB' },
  ],
  [
    'a GIF and a picture that is too large',
    [
      ['a.jpg', 3],
      ['b.gif', 1],
    ],
    { maxSize: 2 },
    { fails: `图片格式或大小不符合要求（支持 ${KINDS}，≤2MB）`, tip: '已过滤2张（格式1张、大小1张）' },
  ],
  ['no file', [], {}, { fails: '未选择任何图片' }],
  [
    'two pictures more than allowed',
    [
      ['a.jpg', 1],
      ['b.jpg', 1],
      ['c.jpg', 1],
    ],
    { count: 1 },
    { picked: 1, tip: '最多选择1张，多选的2张未添加' },
  ],
])('chooses pictures: %s', async (_, files, options, { picked, fails, tip }) => {
  simulatedPhone.picks = files.map(([name, size]) => file(name, size))
  const choice = chooseImages({ count: 9, ...options })
  if (fails) await expect(choice).rejects.toThrow(fails)
  else expect(await choice).toHaveLength(picked!)
  expect(overlays.toast?.title).toBe(tip)
})

test.each<[string, File[], { picked?: number; fails?: string; tip?: string }]>([
  [
    'two of four',
    [file('a.jpg'), text('b.jpg'), file('c.jpg'), new File([], 'd.jpg')],
    { picked: 2, tip: '第2、4张打不开，可能已损坏，未添加' },
  ],
  [
    'the only picture',
    [text('a.jpg')],
    { fails: '图片打不开，可能已损坏，请换一张', tip: '图片打不开，可能已损坏，请换一张' },
  ],
])('leaves out damaged pictures: %s', async (_, files, { picked, fails, tip }) => {
  simulatedPhone.picks = files
  const choice = chooseImages({ count: 9 })
  if (fails) await expect(choice).rejects.toThrow(fails)
  else expect(await choice).toHaveLength(picked!)
  expect(overlays.toast?.title).toBe(tip)
})

test.each<[string, () => File[] | Promise<File[]>, VideoChoice, string | undefined]>([
  ['valid', loadVideo, {}, undefined],
  ['of unknown length', () => [createUnplayableVideo(10)], {}, undefined],
  ['too large', () => [createUnplayableVideo(31)], {}, '视频大小不能超过 30MB'],
  ['too long for this page', loadVideo, { maxDuration: 10 }, '视频时长不能超过 10秒'],
  ['damaged', () => [text('a.mov')], {}, '视频打不开，可能已损坏，请换一个'],
  ['missing', () => [], {}, '未选择任何视频'],
])('chooses a video: %s', async (_, picks, options, refusal) => {
  simulatedPhone.picks = await picks()
  const choice = chooseVideo(options)
  if (refusal) await expect(choice).rejects.toThrow(refusal)
  else expect(await choice).toMatchObject({ size: simulatedPhone.picks[0].size })
  expect(overlays.toast?.title).toBe(simulatedPhone.picks.length ? refusal : undefined)
})

test('never settles if the user cancels', async () => {
  simulatedPhone.picks = 'cancel'
  const onSettled = vi.fn()
  for (const choice of [chooseImages(), chooseVideo()]) choice.then(onSettled, onSettled)
  await new Promise((resolve) => setTimeout(resolve))
  expect(onSettled).not.toHaveBeenCalled()
})

test.each([
  ['android', 1],
  ['harmonyos', 0],
] as const)('without permission for the album on %s, opens %i dialogs', async (platform, count) => {
  simulatedPhone.platform = platform
  simulatedPhone.permissions.album = false
  await expect(chooseImages()).rejects.toThrow('需要相册权限')
  expect(openQuestions).toHaveLength(count)
  openQuestions.splice(0)
})
