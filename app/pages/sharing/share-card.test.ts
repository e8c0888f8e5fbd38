import { afterEach, expect, test } from 'vitest'
import { saveLoginData } from '../../services/session'
import { simulatedPhone } from '../../shell/simulated-phone'
import { getWechatErrorTexts, sendInvitation } from './share-card'

afterEach(() => {
  simulatedPhone.sentCards = []
  simulatedPhone.wechat.error = ''
})

test('creates a card that opens the invitation, also for codes with special characters', async () => {
  saveLoginData({ userId: 1, accessToken: 'a', userInfo: { id: 1, nickname: '小林', avatar: '', mobile: '' } })
  await sendInvitation('a/../b&c=1', '客厅鱼缸')
  await sendInvitation('x')
  const [card, nameless] = simulatedPhone.sentCards
  const path = 'pagesE/share/share-receive/share-receive?shareCode=a%2F..%2Fb%26c%3D1'
  expect(card).toMatchObject({ title: '小林邀请您加入"客厅鱼缸"', path })
  expect(card.webUrl).toBe(`${location.origin}/${path}`)
  expect(nameless.title).toBe('小林邀请您加入"智能空间"')
})

test.each([
  ['share:fail cancel', '您取消了分享', ''],
  ['client not installed', '未安装微信', '请先安装微信客户端'],
  ['应用未绑定', '开放平台未绑定', '3. 等待审核通过'],
  ['something else', '分享失败', '错误代码: 未知\n错误信息: something else\n\nsomething else'],
  [undefined, '分享失败', ''],
])('translates the WeChat error "%s" to "%s"', (errMsg, title, content) => {
  const texts = getWechatErrorTexts({ errMsg })
  expect(texts.title).toBe(title)
  expect(texts.content).toContain(content)
  expect(!!texts.content).toBe(!!content)
})
