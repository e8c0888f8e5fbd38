/**
 * What differs between installations, and what the app is called in all of them. Settings that name a variable such as
 * `VITE_SERVICE_HOST` can be given to the build in its environment.
 */
const given = (import.meta as { env?: Record<string, string | undefined> }).env ?? {}

/** Scheme and host of the backend. Without it, the host that serves the app: there is none where `native/` reads this. */
export const serviceHost = given.VITE_SERVICE_HOST ?? globalThis.location?.origin ?? ''

export const settings = {
  serviceHost,
  /** The same for websockets. */
  socketHost: serviceHost.replace(/^http/, 'ws'),
  /** Scheme and host under which friend cards are published. */
  friendCardHost: given.VITE_FRIEND_CARD_HOST ?? serviceHost,
  /** Scheme and host of an outside service that reads codes in pictures, for those that the phone cannot read; "" for none. */
  codeReaderHost: given.VITE_CODE_READER_HOST ?? '',
  /** Folder with the clips of the sample video page. */
  sampleClips: given.VITE_SAMPLE_CLIPS ?? `${serviceHost}/sample-clips`,
  /** The app's id at the WeChat open platform. */
  wechatAppId: given.VITE_WECHAT_APP_ID ?? 'local-wechat-app',
  /** What new devices want to hear before they let themselves be set up. Never shown, never logged. */
  proofOfPossession: given.VITE_PROOF_OF_POSSESSION ?? 'qzmvtkrwlpxb',
  /** The packages for phones take these from here, too. */
  name: 'Tessivo',
  packageId: 'com.quillmoor.app',
  version: '1.0.1',
  versionCode: 100,
  /** Whose app this is, and its number in the register of websites. */
  ownershipNotice: given.VITE_OWNERSHIP_NOTICE ?? '© 2026 Tessivo 版权所有',
  websiteRecord: given.VITE_WEBSITE_RECORD ?? 'ICP备00000000号-1A',
  /** Where that number can be looked up. */
  recordLookup: given.VITE_RECORD_LOOKUP ?? 'https://beian.miit.gov.cn/',
  /** True when the app is a guest in somebody's browser page; then pictures are left to the browser's own cache. */
  runsInBrowserPage: given.VITE_RUNS_IN_BROWSER_PAGE === 'true',
  /** What the survey service notes as the program in which questions were answered. */
  surveyClient: given.VITE_SURVEY_CLIENT ?? 'tessivo-app',
} as const

/** Who draws pictures at the outside agent service: a project of ours there, and an agent in it. */
export const pictureAgents = {
  cartoon: {
    projectId: given.VITE_CARTOON_PROJECT_ID ?? 'local-cartoons',
    agentId: given.VITE_CARTOON_AGENT_ID ?? 'local-cartoonist',
  },
  stickers: {
    projectId: given.VITE_STICKER_PROJECT_ID ?? 'local-stickers',
    agentId: given.VITE_STICKER_AGENT_ID ?? 'local-sticker-maker',
  },
} as const

/** With whom users talk at the outside agent service, and the script that draws the chat. */
export const assistants = {
  customerService: {
    botId: given.VITE_CUSTOMER_SERVICE_BOT_ID ?? '7400000000000000001',
    name: given.VITE_CUSTOMER_SERVICE_NAME ?? 'Dorvane智能客服',
  },
  recognition: { botId: given.VITE_RECOGNITION_BOT_ID ?? '7400000000000000002' },
  chatClient: given.VITE_CHAT_CLIENT ?? `${serviceHost}/web-chat/client.js`,
  /** Stands for users without a picture of their own. */
  userIcon: given.VITE_CHAT_USER_ICON ?? `${serviceHost}/static/user.png`,
} as const
