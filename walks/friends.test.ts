import { test } from 'vitest'
import { takePhone } from './phone'

test('whoever scans a card asks its owner to be friends, and the owner agrees', async () => {
  const { page: owner } = await takePhone({ signedInAs: '13800000012' })
  await owner.goto('/pagesF/message/qrcode')
  const card = await owner.getByAltText('我的好友二维码').evaluate(async (picture: HTMLImageElement) => {
    const bytes = new Uint8Array(await (await fetch(picture.src)).arrayBuffer())
    return Array.from(bytes)
  })

  const { page: other } = await takePhone({ signedInAs: '13800000001' })
  await other.goto('/pagesF/message/scan')
  await other.evaluate((bytes) => {
    window.simulatedPhone!.picks = [new File([new Uint8Array(bytes)], 'card.png', { type: 'image/png' })]
  }, card)
  await other.getByRole('button', { name: '相册' }).click()
  await other.getByText('是否添加用户 12 为好友？').waitFor()
  await other.getByRole('button', { name: '添加', exact: true }).click()
  await other.getByText('好友请求已发送').waitFor()

  // The phone's own camera opens the link in the code.
  await other.goto('/pagesF/message/add-friend?uid=12')
  await other.getByText('ID: 12', { exact: true }).waitFor()
  await other.getByRole('button', { name: '已添加' }).waitFor()

  await owner.goto('/pagesF/message/add-friend')
  await owner.getByRole('button', { name: /好友申请\s*1条新申请/ }).click()
  await owner.getByText('小林').waitFor()
  await owner.getByRole('button', { name: '同意' }).click()
  await owner.getByText('暂无好友申请').waitFor()
})
