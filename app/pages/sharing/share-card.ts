import { fillPath } from '../../services/fill-path'
import { getUserInfo } from '../../services/session'
import { settings } from '../../settings'
import { log } from '../../shell/log'
import { sendWechatCard, type WechatFailure } from '../../shell/wechat'
import config from './miniprogram-config.json'

interface CardSettings {
  wechat: {
    /** The original id of the WeChat mini program. It begins with "gh_". */
    originalId: string
    share: { defaultImage: string; petSpaceImage?: string }
    pages: { shareReceive: string }
  }
}
const { originalId, share, pages } = (config as CardSettings).wechat

/** Sends an invitation to a space as a card to a chat in WeChat. Rejects with a `WechatFailure`. */
export async function sendInvitation(shareCode: string, spaceName = '智能空间'): Promise<void> {
  if (originalId.startsWith('wx')) log('warn', 'sharing', 'originalId 应为小程序原始ID，而不是 AppID')
  const { nickname, displayName, username } = getUserInfo<Record<string, string>>() ?? {}
  const host = settings.serviceHost
  const path = fillPath(pages.shareReceive, { shareCode })
  await sendWechatCard({
    title: `${nickname || displayName || username || '我'}邀请您加入"${spaceName}"`,
    picture: new URL(share.petSpaceImage || share.defaultImage, host).href,
    miniProgramId: originalId,
    path,
    webUrl: `${host}/${path}`,
  })
}

const NOT_BOUND = `App和小程序未绑定在同一微信开放平台账号下

解决方案：
1. 登录微信开放平台
2. 将App和小程序绑定到同一账号
3. 等待审核通过`

/**
 * Texts for errors from WeChat. Each row has a part of WeChat's error message, the title for the user and advice, which
 * may be empty.
 */
const ERROR_TEXTS: [errorPart: string, title: string, detail: string][] = [
  ['cancel', '您取消了分享', ''],
  ['not installed', '未安装微信', '请先安装微信客户端'],
  ['auth deny', '微信授权失败', '请检查应用的微信 SDK 配置'],
  ['未绑定', '开放平台未绑定', NOT_BOUND],
  ['bind', '开放平台未绑定', NOT_BOUND],
]

export function getWechatErrorTexts({ errMsg = '', code }: WechatFailure): { title: string; content: string } {
  const [, title, detail] = ERROR_TEXTS.find(([errorPart]) => errMsg.includes(errorPart)) ?? ['', '分享失败', errMsg]
  return { title, content: detail && `错误代码: ${code ?? '未知'}\n错误信息: ${errMsg || '无'}\n\n${detail}` }
}
