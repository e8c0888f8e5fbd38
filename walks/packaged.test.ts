/*
 * Runs the packaged app against a simulation of Capacitor and checks what depends on the phone
 * around it, such as the privacy prompt, the back key, the keyboard, saved files and links.
 * emitPluginEvent plays the part of the phone, and getPluginCalls reads what the app has asked of
 * the plugins. These records live in the page: they add up until the next openPath, which loads
 * the page anew and starts with an empty list. Calls that the app makes with a delay are polled.
 */
import { expect, test } from 'vitest'
import { createPhoneWithPackagedApp } from './packaged-phone'
import { backend } from './phone'

const HOME = '**/pages/index/index'

test('on Android, a user must agree to the privacy policy before the app loads, but only once', async () => {
  const { page, context, openPath, emitPluginEvent, getPluginCalls } = await createPhoneWithPackagedApp({
    platform: 'android',
    isFirstStart: true,
  })
  const appRequests: string[] = []
  // Collects requests to the API and for the main script. The listener must exist before the first
  // openPath, or early requests would go unnoticed.
  context.on('request', (request) => /\/api\/|\/main-/.test(request.url()) && appRequests.push(request.url()))
  await openPath()
  await page.getByRole('heading', { name: '服务协议和隐私政策' }).waitFor()
  await emitPluginEvent('App', 'backButton')
  expect(await getPluginCalls('App.exitApp')).toHaveLength(1)
  await page.getByRole('button', { name: '暂不同意' }).click()
  await page.getByText('进入应用前，您需先同意').waitFor()
  await page.getByRole('button', { name: '退出应用' }).click()
  expect(await getPluginCalls('App.exitApp')).toHaveLength(2)
  // The set ignores order and repetition, as App.exitApp was called twice. A call of another
  // plugin method before the user agrees would fail here.
  expect(new Set(await page.evaluate(() => window.phone.calls.map(([name]) => name)))).toEqual(
    new Set(['SplashScreen.hide', 'App.exitApp']),
  )
  expect(appRequests).toEqual([])

  // The refusal must not be remembered as an answer, so a new start shows the prompt again.
  await openPath()
  await page.getByRole('heading', { name: '服务协议和隐私政策' }).waitFor()
  await page.getByRole('button', { name: '同意并继续' }).click()
  await page.waitForURL(HOME)
  expect(appRequests).not.toEqual([])
  await openPath()
  await page.waitForURL(HOME)
  // count() doesn't wait, so it only means something after the home page has been reached.
  expect(await page.getByRole('button', { name: '同意并继续' }).count()).toBe(0)
})

test('a user presses the back key: it closes the page, then leaves the app, also after the user has returned to the app', async () => {
  const { page, openPath, emitPluginEvent, getPluginCalls } = await createPhoneWithPackagedApp({ platform: 'android' })
  await openPath()
  await page.getByRole('button', { name: '同意并继续' }).click()
  await page.getByRole('button', { name: '登 录' }).click()
  await page.waitForURL('**/login')
  await emitPluginEvent('App', 'backButton')
  await page.waitForURL(HOME)
  // The first press only closed the login page, so the app must not have been minimized yet.
  expect(await getPluginCalls('App.minimizeApp')).toEqual([])
  // The first round ends with the app going to the background and returning. The second one proves
  // that the back key still works afterwards: the recorded calls add up to 2, while a lost
  // listener would leave them at 1.
  for (const times of [1, 2]) {
    await emitPluginEvent('App', 'backButton')
    await expect.poll(() => getPluginCalls('App.minimizeApp')).toHaveLength(times)
    await page.waitForURL(HOME)
    await emitPluginEvent('App', 'appStateChange', { isActive: false })
    await emitPluginEvent('App', 'appStateChange', { isActive: true })
  }
})

test('a page makes room for the keyboard, but no extra room if the phone has already made the page lower', async () => {
  const { page, openPath, emitPluginEvent } = await createPhoneWithPackagedApp({ platform: 'android' })
  await openPath('/pages/login/login')
  await page.getByRole('button', { name: '同意并继续' }).click()
  // Reads the property from the element's own style attribute, so a value from a stylesheet
  // wouldn't count.
  const getKeyboardSpace = () =>
    page.locator('main.sign-in').evaluate((main) => main.style.getPropertyValue('--keyboard'))
  await expect.poll(getKeyboardSpace).toBe('0px')
  await emitPluginEvent('Keyboard', 'keyboardWillShow', { keyboardHeight: 300 })
  await expect.poll(getKeyboardSpace).toBe('300px')
  // The window shrinks from 844 to 544 pixels, which is the full 300 of the keyboard, so no extra
  // room is needed. The page then reports 1px, whereas 0px is its value without a keyboard.
  await page.setViewportSize({ width: 390, height: 544 })
  await expect.poll(getKeyboardSpace).toBe('1px')
  await emitPluginEvent('Keyboard', 'keyboardWillHide')
  await page.setViewportSize({ width: 390, height: 844 })
  await expect.poll(getKeyboardSpace).toBe('0px')
})

test('a user sends feedback with a video after a restart of the app, although an update has moved the saved files', async () => {
  const { page, files, openPath } = await createPhoneWithPackagedApp({ platform: 'ios', signedInAs: '13800000001' })
  const tapButton = (name: string) => page.getByRole('button', { name }).click()
  await openPath('/pagesB/user/feedback/create-feedback')
  await tapButton('请选择问题发生场景')
  await page.getByRole('radio', { name: '设备连接' }).click()
  await page.getByRole('textbox', { name: '问题描述' }).fill('检疫缸管家三天前离线以后再也没有连上，重启过两次。')
  // Starts to listen before the click that opens the chooser, and is awaited only afterwards.
  // Awaiting it here would block the test, and starting it after the click could miss the event.
  const chooser = page.waitForEvent('filechooser')
  await tapButton('添加照片/视频')
  await tapButton('上传视频')
  // A relative path is resolved from the working directory, so the tests must be started in the
  // folder that contains `app`.
  await (await chooser).setFiles('app/components/video-player/wide.webm')
  await page.getByRole('button', { name: '播放视频' }).waitFor()

  const savedFiles = [...files.keys()].filter((path) => path.endsWith('.webm'))
  expect(savedFiles).toHaveLength(1)
  // Imitates the update: the bytes move from /data/1 to /data/2 and the old path disappears. An
  // app that had remembered the full path would no longer find its video.
  files.set(savedFiles[0]!.replace('/data/1/', '/data/2/'), files.get(savedFiles[0]!)!)
  files.delete(savedFiles[0]!)
  // The simulation reads this folder once while the page loads, so it must be set before openPath.
  // Filesystem.getUri then returns the new place.
  await page.evaluate(() => localStorage.setItem('test_folder', '/data/2'))
  await openPath('/pagesB/user/feedback/create-feedback')
  await page.getByRole('button', { name: '播放视频' }).waitFor()
  await tapButton('提交反馈')
  await page.getByText('反馈成功！').waitFor()
  // Once the feedback is sent, the app must delete its copy of the video. This may happen after
  // the success message, hence the poll.
  await expect.poll(() => [...files.keys()].filter((path) => path.endsWith('.webm'))).toEqual([])
})

// Each row names the platform, the plugin method that must receive the picture, and the option
// that holds its path. `as const` keeps the literal types, so that the platform fits the parameter
// of createPhoneWithPackagedApp.
test.each([
  ['android', 'Media.savePhoto', 'path'],
  ['ios', 'Share.share', 'files'],
] as const)('on %s, a user saves a picture in the photo album of the phone', async (platform, method, optionName) => {
  const { page, openPath, getPluginCalls } = await createPhoneWithPackagedApp({ platform, signedInAs: '13800000001' })
  // Runs before the app's scripts at each page load, so the app starts with the prompt already
  // answered. The stored value is JSON, hence the inner quotes.
  await page.addInitScript(() => localStorage.setItem('privacy_prompt', '"1"'))
  await openPath('/pagesF/message/qrcode')
  await page.getByAltText('我的好友二维码').waitFor()
  await page.getByRole('button', { name: /保存/ }).click()
  await page.getByText('已保存到相册').waitFor()
  // The simulation records options as strings, so a list with one file looks like a plain path and
  // the same pattern fits both platforms.
  expect((await getPluginCalls(method))[0]![optionName]).toMatch(/^file:\/\/\/data\/1\/saved-files\/[\w-]+\.png$/)
})

test('a user who has denied access to the camera can open the settings of the phone', async () => {
  const { page, openPath, getPluginCalls } = await createPhoneWithPackagedApp({
    platform: 'ios',
    signedInAs: '13800000001',
  })
  await openPath('/pagesB/user/settings/settings')
  // Must come after openPath, because each page load creates the results anew, and before the user
  // asks for the camera.
  await page.evaluate(() => (window.phone.results['Camera.checkPermissions'] = { camera: 'denied', photos: 'granted' }))
  await page.getByRole('button', { name: '头像' }).click()
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '拍照' }).click()
  // Waits until the chooser is open but picks nothing, so that the cancel event below comes at a
  // realistic moment.
  await chooser
  // The phone only reports that there is no picture, but not the reason.
  await page.locator('input[type=file]').dispatchEvent('cancel')
  await page.getByRole('button', { name: '去设置' }).click()
  await expect.poll(() => getPluginCalls('NativeSettings.open')).toHaveLength(1)
})

test('a user turns on the dark mode, which changes the status bar, and opens a page with a link from another app', async () => {
  const { page, openPath, emitPluginEvent, getPluginCalls } = await createPhoneWithPackagedApp({
    platform: 'android',
    signedInAs: '13800000001',
  })
  await openPath('/pagesB/user/settings/settings')
  await page.getByRole('button', { name: '同意并继续' }).click()
  await page.getByRole('switch', { name: '夜间模式' }).click()
  // Looks at the last call only, because the app may have set another style before.
  await expect.poll(async () => (await getPluginCalls('StatusBar.setStyle')).at(-1)).toEqual({ style: 'DARK' })

  // The user taps links in another app. The app ignores the first one, because it leads to another website.
  await emitPluginEvent('App', 'appUrlOpen', { url: 'https://elsewhere.example/pages/profile/profile' })
  // The built app contains a placeholder URL that the simulation replaces with backend.url, so
  // this link belongs to the app's own website.
  await emitPluginEvent('App', 'appUrlOpen', { url: `${backend.url}/pagesF/message/chat-info` })
  await page.waitForURL('**/chat-info')
  // One step back must reach the settings, so the ignored link can't have left a page in between.
  await emitPluginEvent('App', 'backButton')
  await page.waitForURL('**/settings')
})

test('a user learns that the packaged app can’t add devices, take payments or use WeChat, and nothing is simulated', async () => {
  const { page, openPath } = await createPhoneWithPackagedApp({ platform: 'ios', signedInAs: '13800000001' })
  await openPath('/pagesC/device/add-device/add-device')
  await page.getByText('当前环境不支持配网').waitFor()
  // The order travels as JSON in the query, so its quotes and braces have to be encoded.
  await openPath(`/pagesH/cashier/cashier?orderInfo=${encodeURIComponent('{"totalAmount":100}')}`)
  await page.getByRole('button', { name: '确认支付' }).click()
  await page.getByText('暂无可用支付方式').first().waitFor()

  // The first phone is signed in, so the login needs a second one without an account.
  const guest = await createPhoneWithPackagedApp({ platform: 'android' })
  await guest.openPath('/pages/login/login')
  await guest.page.getByRole('button', { name: '同意并继续' }).click()
  await guest.page.getByRole('checkbox').check()
  await guest.page.getByRole('button', { name: '微信登录' }).click()
  await guest.page.getByText('当前设备未安装微信').waitFor()
})
