/*
 * Lets one user's QR code travel as a picture to another user's phone, where it is scanned and
 * leads to a friend request that the first user accepts. The picture passes through the test as
 * plain numbers, because the two pages share no memory.
 */
import { test } from 'vitest'
import { createPhone } from './phone'

test('a user scans the QR code of another one, asks to become friends, and the other one agrees', async () => {
  const { page: ownerPage } = await createPhone({ signedInAs: '13800000012' })
  await ownerPage.goto('/pagesF/message/qrcode')
  // Reads the picture inside the page that shows it, as its address may mean nothing elsewhere.
  const qrCode = await ownerPage.getByAltText('我的好友二维码').evaluate(async (picture: HTMLImageElement) => {
    const bytes = new Uint8Array(await (await fetch(picture.src)).arrayBuffer())
    return Array.from(bytes)
  })

  const { page: scannerPage } = await createPhone({ signedInAs: '13800000001' })
  await scannerPage.goto('/pagesF/message/scan')
  // Rebuilds the file in the scanner's page. This must happen before the tap on 相册, which picks
  // it.
  await scannerPage.evaluate((bytes) => {
    window.simulatedPhone!.picks = [new File([new Uint8Array(bytes)], 'card.png', { type: 'image/png' })]
  }, qrCode)
  await scannerPage.getByRole('button', { name: '相册' }).click()
  await scannerPage.getByText('是否添加用户 12 为好友？').waitFor()
  await scannerPage.getByRole('button', { name: '添加', exact: true }).click()
  await scannerPage.getByText('好友请求已发送').waitFor()

  // A scan with the phone's camera app opens this link.
  await scannerPage.goto('/pagesF/message/add-friend?uid=12')
  await scannerPage.getByText('ID: 12', { exact: true }).waitFor()
  await scannerPage.getByRole('button', { name: '已添加' }).waitFor()

  await ownerPage.goto('/pagesF/message/add-friend')
  // The name of the button must announce exactly one new request.
  await ownerPage.getByRole('button', { name: /好友申请\s*1条新申请/ }).click()
  await ownerPage.getByText('小林').waitFor()
  await ownerPage.getByRole('button', { name: '同意' }).click()
  await ownerPage.getByText('暂无好友申请').waitFor()
})
