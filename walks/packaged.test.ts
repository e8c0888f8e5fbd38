import { expect, test } from 'vitest'
import { takePackagedPhone } from './frame'
import { backend } from './phone'

const HOME = '**/pages/index/index'

test('Android asks before anything of the app is there; whoever agrees is not asked again', async () => {
  const { page, context, open, tell, callsOf } = await takePackagedPhone({ platform: 'android', isNew: true })
  const isThere: string[] = []
  context.on('request', (call) => /\/api\/|\/main-/.test(call.url()) && isThere.push(call.url()))
  await open()
  await page.getByRole('heading', { name: '服务协议和隐私政策' }).waitFor()
  await tell('App', 'backButton')
  expect(await callsOf('App.exitApp')).toHaveLength(1)
  await page.getByRole('button', { name: '暂不同意' }).click()
  await page.getByText('进入应用前，您需先同意').waitFor()
  await page.getByRole('button', { name: '退出应用' }).click()
  expect(await callsOf('App.exitApp')).toHaveLength(2)
  expect(new Set(await page.evaluate(() => window.phone.calls.map(([name]) => name)))).toEqual(
    new Set(['SplashScreen.hide', 'App.exitApp']),
  )
  expect(isThere).toEqual([])

  await open()
  await page.getByRole('heading', { name: '服务协议和隐私政策' }).waitFor()
  await page.getByRole('button', { name: '同意并继续' }).click()
  await page.waitForURL(HOME)
  expect(isThere).not.toEqual([])
  await open()
  await page.waitForURL(HOME)
  expect(await page.getByRole('button', { name: '同意并继续' }).count()).toBe(0)
})

test('the back key goes through the pages, then out of the app, and does so again after a return', async () => {
  const { page, open, tell, callsOf } = await takePackagedPhone({ platform: 'android' })
  await open()
  await page.getByRole('button', { name: '同意并继续' }).click()
  await page.getByRole('button', { name: '登 录' }).click()
  await page.waitForURL('**/login')
  await tell('App', 'backButton')
  await page.waitForURL(HOME)
  expect(await callsOf('App.minimizeApp')).toEqual([])
  for (const times of [1, 2]) {
    await tell('App', 'backButton')
    await expect.poll(() => callsOf('App.minimizeApp')).toHaveLength(times)
    await page.waitForURL(HOME)
    await tell('App', 'appStateChange', { isActive: false })
    await tell('App', 'appStateChange', { isActive: true })
  }
})

test('a page makes room for the keyboard, once: also when the phone has made the page lower', async () => {
  const { page, open, tell } = await takePackagedPhone({ platform: 'android' })
  await open('/pages/login/login')
  await page.getByRole('button', { name: '同意并继续' }).click()
  const room = () => page.locator('main.sign-in').evaluate((main) => main.style.getPropertyValue('--keyboard'))
  await expect.poll(room).toBe('0px')
  await tell('Keyboard', 'keyboardWillShow', { keyboardHeight: 300 })
  await expect.poll(room).toBe('300px')
  await page.setViewportSize({ width: 390, height: 544 })
  await expect.poll(room).toBe('1px')
  await tell('Keyboard', 'keyboardWillHide')
  await page.setViewportSize({ width: 390, height: 844 })
  await expect.poll(room).toBe('0px')
})

test('a film outlives the app on the phone, also where an update moves its files, and reaches the backend', async () => {
  const { page, files, open } = await takePackagedPhone({ platform: 'ios', signedInAs: '13800000001' })
  const tap = (name: string) => page.getByRole('button', { name }).click()
  await open('/pagesB/user/feedback/create-feedback')
  await tap('请选择问题发生场景')
  await page.getByRole('radio', { name: '设备连接' }).click()
  await page.getByRole('textbox', { name: '问题描述' }).fill('检疫缸管家三天前离线以后再也没有连上，重启过两次。')
  const chooser = page.waitForEvent('filechooser')
  await tap('添加照片/视频')
  await tap('上传视频')
  await (await chooser).setFiles('app/components/video-player/wide.webm')
  await page.getByRole('button', { name: '播放视频' }).waitFor()

  const kept = [...files.keys()].filter((path) => path.endsWith('.webm'))
  expect(kept).toHaveLength(1)
  files.set(kept[0]!.replace('/data/1/', '/data/2/'), files.get(kept[0]!)!)
  files.delete(kept[0]!)
  await page.evaluate(() => localStorage.setItem('test_folder', '/data/2'))
  await open('/pagesB/user/feedback/create-feedback')
  await page.getByRole('button', { name: '播放视频' }).waitFor()
  await tap('提交反馈')
  await page.getByText('反馈成功！').waitFor()
  await expect.poll(() => [...files.keys()].filter((path) => path.endsWith('.webm'))).toEqual([])
})

test.each([
  ['android', 'Media.savePhoto', 'path'],
  ['ios', 'Share.share', 'files'],
] as const)('%s: a picture goes to the phone’s own album', async (platform, call, what) => {
  const { page, open, callsOf } = await takePackagedPhone({ platform, signedInAs: '13800000001' })
  await page.addInitScript(() => localStorage.setItem('privacy_prompt', '"1"'))
  await open('/pagesF/message/qrcode')
  await page.getByAltText('我的好友二维码').waitFor()
  await page.getByRole('button', { name: /保存/ }).click()
  await page.getByText('已保存到相册').waitFor()
  expect((await callsOf(call))[0]![what]).toMatch(/^file:\/\/\/data\/1\/saved-files\/[\w-]+\.png$/)
})

test('whoever has forbidden the camera is led to the phone’s settings', async () => {
  const { page, open, callsOf } = await takePackagedPhone({ platform: 'ios', signedInAs: '13800000001' })
  await open('/pagesB/user/settings/settings')
  await page.evaluate(() => (window.phone.answers['Camera.checkPermissions'] = { camera: 'denied', photos: 'granted' }))
  await page.getByRole('button', { name: '头像' }).click()
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '拍照' }).click()
  await chooser
  // The phone says no more than that there is no picture.
  await page.locator('input[type=file]').dispatchEvent('cancel')
  await page.getByRole('button', { name: '去设置' }).click()
  await expect.poll(() => callsOf('NativeSettings.open')).toHaveLength(1)
})

test('the status bar follows the theme, and a tapped link opens its page', async () => {
  const { page, open, tell, callsOf } = await takePackagedPhone({ platform: 'android', signedInAs: '13800000001' })
  await open('/pagesB/user/settings/settings')
  await page.getByRole('button', { name: '同意并继续' }).click()
  await page.getByRole('switch', { name: '夜间模式' }).click()
  await expect.poll(async () => (await callsOf('StatusBar.setStyle')).at(-1)).toEqual({ style: 'DARK' })

  // A link that is tapped in another app; one to somewhere else is no page of this one.
  await tell('App', 'appUrlOpen', { url: 'https://elsewhere.example/pages/profile/profile' })
  await tell('App', 'appUrlOpen', { url: `${backend.url}/pagesF/message/chat-info` })
  await page.waitForURL('**/chat-info')
  await tell('App', 'backButton')
  await page.waitForURL('**/settings')
})

test('nothing is played: neither WeChat nor a payment nor a new device', async () => {
  const { page, open } = await takePackagedPhone({ platform: 'ios', signedInAs: '13800000001' })
  await open('/pagesC/device/add-device/add-device')
  await page.getByText('当前环境不支持配网').waitFor()
  await open(`/pagesH/cashier/cashier?orderInfo=${encodeURIComponent('{"totalAmount":100}')}`)
  await page.getByRole('button', { name: '确认支付' }).click()
  await page.getByText('暂无可用支付方式').first().waitFor()

  const guest = await takePackagedPhone({ platform: 'android' })
  await guest.open('/pages/login/login')
  await guest.page.getByRole('button', { name: '同意并继续' }).click()
  await guest.page.getByRole('checkbox').check()
  await guest.page.getByRole('button', { name: '微信登录' }).click()
  await guest.page.getByText('当前设备未安装微信').waitFor()
})
