import type { AgreementRecord, AgreementType } from '../../app/data/users/agreement'
import { AGREEMENT, CONSENT_PATHS } from '../../app/services/endpoints/users'
import { PRIVACY_POLICY, USER_AGREEMENT } from './agreement-texts'
import { type RouteModule, NOT_POSSIBLE, ok, publicRoute, refuse } from '../core/routes'
import { defineTable, type Store } from '../core/store'

const FIRST_VERSION_TIME = Date.parse('2026-01-01T00:00:00+08:00')
const PUBLISHED = 1

const createFirstVersion = (id: number, type: AgreementType, title: string, content: string): AgreementRecord => ({
  id,
  type,
  title,
  content,
  version: '1.0',
  status: PUBLISHED,
  effectiveAt: FIRST_VERSION_TIME,
  updateTime: FIRST_VERSION_TIME,
})

/** All published versions of the privacy policy and the user agreement. The last one of each type is valid. */
const AGREEMENTS = defineTable<AgreementRecord>('agreements', () => [
  createFirstVersion(1, 'privacy_agreement', 'Tessivo隐私政策', PRIVACY_POLICY),
  createFirstVersion(2, 'user_agreement', '用户服务协议', USER_AGREEMENT),
])

/** A user's consent to one version of an agreement. */
interface Consent {
  id: string
  userId: number
  agreementId: number
  deviceType: string
  givenAt: number
}

const CONSENTS = defineTable<Consent>('consents')
const buildConsentId = (userId: number, agreementId: number) => `${userId} ${agreementId}`

const findLatestAgreement = (store: Store, type: string) =>
  store
    .open(AGREEMENTS)
    .filter((agreement) => agreement.type === type)
    .at(-1)

/**
 * Publishes a new version of an agreement, with the same text. All users are asked for their consent again. Only for
 * tests.
 */
export function publishAgreement(store: Store, type: string) {
  const last = findLatestAgreement(store, type) ?? refuse(NOT_POSSIBLE, '没有这种协议')
  const now = Date.now()
  return store
    .open(AGREEMENTS)
    .add({ ...last, id: undefined, version: `${parseInt(last.version) + 1}.0`, effectiveAt: now, updateTime: now })
}

/** Routes for agreements and for the users' consent to them. */
export const agreements: RouteModule = ({ api, site, store }) => {
  const consents = store.open(CONSENTS)

  api.get(AGREEMENT.LATEST, publicRoute, ({ input }) => ok(findLatestAgreement(store, input.text('type')) ?? null))

  api.get(CONSENT_PATHS.CHECK, ({ input, user }) => {
    const agreement = findLatestAgreement(store, input.text('type'))
    return ok(!agreement || Boolean(consents.get(buildConsentId(user.id, agreement.id))))
  })

  api.post(CONSENT_PATHS.GIVE, ({ input, user }) => {
    const agreement = store.open(AGREEMENTS).get(input.text('agreementId')) ?? refuse(NOT_POSSIBLE, '协议不存在')
    const id = buildConsentId(user.id, agreement.id)
    if (!consents.get(id))
      consents.add({
        id,
        userId: user.id,
        agreementId: agreement.id,
        deviceType: input.text('deviceType'),
        givenAt: Date.now(),
      })
    return ok(true)
  })

  /** A page that opens in the browser of the phone, before the user has signed in. */
  site.get<{ Querystring: { type?: string } }>('/agreement-view.html', ({ query }, reply) => {
    const agreement = findLatestAgreement(store, query.type ?? '') ?? findLatestAgreement(store, 'user_agreement')!
    return reply.type('text/html; charset=utf-8').send(buildAgreementPage(agreement))
  })
}

/** Builds the HTML page with the text of an agreement. */
const buildAgreementPage = ({ title, content, version, effectiveAt }: AgreementRecord) => `<!doctype html>
<html lang="zh-CN">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1, viewport-fit=cover">
<meta name="color-scheme" content="light dark">
<title>${title}</title>
<style>
  :root { --ground: #f3f7f2; --glow: #ddf1de; --surface: #fff; --ink: #1f2937; --soft: #566476; --deep: #2a7837 }
  @media (prefers-color-scheme: dark) {
    :root { --ground: #111827; --glow: #1b2f29; --surface: #1e293b; --ink: #f1f5f9; --soft: #a0aec0; --deep: #7ed386 }
  }
  body {
    margin: 0; padding: max(32px, env(safe-area-inset-top)) 16px max(32px, env(safe-area-inset-bottom)); min-height: 100vh; box-sizing: border-box;
    background: linear-gradient(var(--glow), transparent 220px) var(--ground); color: var(--ink);
    font: 16px/1.75 system-ui, "PingFang SC", "Noto Sans SC", "Microsoft YaHei", sans-serif;
  }
  header, main { max-width: 680px; margin: 0 auto }
  header { padding: 0 4px 20px }
  h1 { margin: 0 0 8px; font-size: 24px; line-height: 1.3; font-weight: 650 }
  header p { margin: 0; color: var(--soft); font-size: 14px }
  header b { margin-left: 8px; padding: 2px 10px; border-radius: 99px; background: var(--surface); color: var(--deep); font-weight: 550 }
  main { box-sizing: border-box; padding: 8px 20px 16px; border-radius: 20px; background: var(--surface); box-shadow: 0 6px 22px rgba(38, 84, 50, .07) }
  h2 { margin: 28px 0 8px; font-size: 18px; line-height: 1.4; font-weight: 650 }
  p, ul { margin: 12px 0 }
  ul { padding-left: 20px }
  li { margin: 8px 0 }
  li::marker { color: var(--deep) }
</style>
</head>
<body>
<header>
  <h1>${title}</h1>
  <p>生效日期：${new Date(effectiveAt).toLocaleDateString('zh-CN', { dateStyle: 'long', timeZone: 'Asia/Shanghai' })}<b>版本 ${version}</b></p>
</header>
<main>
${content}
</main>
</body>
</html>
`
