/**
 * Settings of the app. To change a setting that has a variable such as `VITE_SERVICE_HOST`, set this environment
 * variable when you build the app.
 */
const buildVariables = (import.meta as { env?: Record<string, string | undefined> }).env ?? {}

/**
 * Scheme and host of the backend. By default this is the host from which the app was loaded. It is empty when the
 * scripts in `native/` read this file, because they don't run in a browser.
 */
export const serviceHost = buildVariables.VITE_SERVICE_HOST ?? globalThis.location?.origin ?? ''

export const settings = {
  serviceHost,
  /** Scheme and host for websockets of the backend. */
  socketHost: serviceHost.replace(/^http/, 'ws'),
  /** Scheme and host of the links in friend cards. */
  friendCardHost: buildVariables.VITE_FRIEND_CARD_HOST ?? serviceHost,
  /**
   * Scheme and host of an external service that reads QR codes in pictures. It is used for codes that the phone can't
   * read. "" means that there is none.
   */
  codeReaderHost: buildVariables.VITE_CODE_READER_HOST ?? '',
  /** URL of the folder with the videos of the sample video page. */
  sampleClips: buildVariables.VITE_SAMPLE_CLIPS ?? `${serviceHost}/sample-clips`,
  /** Id of the app on the WeChat open platform. */
  wechatAppId: buildVariables.VITE_WECHAT_APP_ID ?? 'local-wechat-app',
  /** Secret that new devices require before the app can set them up. Never show or log it. */
  proofOfPossession: buildVariables.VITE_PROOF_OF_POSSESSION ?? 'qzmvtkrwlpxb',
  /** Name of the app. The packaged apps for phones also take their name, id and version from here. */
  name: 'Tessivo',
  packageId: 'com.quillmoor.app',
  version: '1.0.1',
  versionCode: 100,
  /** Copyright notice and official registration number of the website. The page about the app shows them. */
  ownershipNotice: buildVariables.VITE_OWNERSHIP_NOTICE ?? '© 2026 Tessivo 版权所有',
  websiteRecord: buildVariables.VITE_WEBSITE_RECORD ?? 'ICP备00000000号-1A',
  /** Website on which users can look up the registration number. */
  recordLookup: buildVariables.VITE_RECORD_LOOKUP ?? 'https://beian.miit.gov.cn/',
  /** True if the app runs as a part of another website. Then only the browser caches pictures, not the app. */
  runsInBrowserPage: buildVariables.VITE_RUNS_IN_BROWSER_PAGE === 'true',
  /** Name of the app in the answers that are sent to the survey service. */
  surveyClient: buildVariables.VITE_SURVEY_CLIENT ?? 'tessivo-app',
} as const

/** The AI agents that draw pictures for the app, at an external service. Each agent belongs to a project there. */
export const pictureAgents = {
  cartoon: {
    projectId: buildVariables.VITE_CARTOON_PROJECT_ID ?? 'local-cartoons',
    agentId: buildVariables.VITE_CARTOON_AGENT_ID ?? 'local-cartoonist',
  },
  stickers: {
    projectId: buildVariables.VITE_STICKER_PROJECT_ID ?? 'local-stickers',
    agentId: buildVariables.VITE_STICKER_AGENT_ID ?? 'local-sticker-maker',
  },
} as const

/** The chatbots of an external AI service, and the script that shows a chat with them. */
export const assistants = {
  customerService: {
    botId: buildVariables.VITE_CUSTOMER_SERVICE_BOT_ID ?? '7400000000000000001',
    name: buildVariables.VITE_CUSTOMER_SERVICE_NAME ?? 'Dorvane智能客服',
  },
  recognition: { botId: buildVariables.VITE_RECOGNITION_BOT_ID ?? '7400000000000000002' },
  chatClient: buildVariables.VITE_CHAT_CLIENT ?? `${serviceHost}/web-chat/client.js`,
  /** Picture for users who have no avatar. */
  userIcon: buildVariables.VITE_CHAT_USER_ICON ?? `${serviceHost}/static/user.png`,
} as const
