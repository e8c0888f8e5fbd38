import type { PageRoute } from './shell/page-stack'

/**
 * All pages of the app except those in `first-pages.ts`. Don't change the paths, because push messages, share links and
 * other apps use them. `services/login-guard.ts` decides which pages need a sign-in. This file is loaded after the
 * first page, so that a long list doesn't slow down the start.
 */
export const routes: PageRoute[] = [
  {
    path: 'pages/chatList/chatList',
    title: '聊天',
    loadComponent: () => import('./pages/chats/ChatListPage.vue'),
    noScroll: true,
  },
  {
    path: 'pages/useless/useless',
    title: '无用',
    loadComponent: () => import('./pages/useless/UselessPage.vue'),
    reachBottom: 50,
  },
  {
    path: 'pages/icon-editor/icon-editor',
    title: '图标编辑',
    loadComponent: () => import('./pages/icon-editor/IconEditorPage.vue'),
  },
  {
    path: 'pages/video/video-player',
    title: '视频播放',
    loadComponent: () => import('./pages/video/VideoPlayerPage.vue'),
    noBounce: true,
    noSwipeBack: true,
    rotates: true,
  },
  {
    path: 'pages/splash-settings/splash-settings',
    title: '启动设置',
    loadComponent: () => import('./pages/splash-settings/SplashSettingsPage.vue'),
  },
  {
    path: 'pages/no-network/no-network',
    title: '网络异常',
    loadComponent: () => import('./pages/no-network/NoNetworkPage.vue'),
    noBounce: true,
    noSwipeBack: true,
  },

  // Pages for orders
  {
    path: 'pagesA/order/order-center/order-center',
    title: '订单中心',
    loadComponent: () => import('./pages/orders/OrderCenterPage.vue'),
  },
  {
    path: 'pagesA/order/order-detail',
    title: '订单详情',
    loadComponent: () => import('./pages/orders/OrderDetailPage.vue'),
  },

  // Pages for the user's profile, coupons, points and settings
  {
    path: 'pagesB/user/profile/user-profile',
    title: '个人资料',
    loadComponent: () => import('./pages/profiles/UserProfilePage.vue'),
    noBounce: true,
    reachBottom: 300,
  },
  {
    path: 'pagesB/user/visitor-profile/visitor-profile',
    title: '访客资料',
    loadComponent: () => import('./pages/profiles/VisitorProfilePage.vue'),
    noBounce: true,
    reachBottom: 300,
  },
  {
    path: 'pagesB/user/customer-service/customer-service',
    title: '客服',
    loadComponent: () => import('./pages/assistants/CustomerServicePage.vue'),
    noScroll: true,
    keyboardResize: true,
    unitBase: { width: 325, above: 600 },
  },
  {
    path: 'pagesB/user/fans/fans-list',
    title: '粉丝列表',
    loadComponent: () => import('./pages/profiles/FansPage.vue'),
  },
  {
    path: 'pagesB/user/following/following-list',
    title: '关注列表',
    loadComponent: () => import('./pages/profiles/FollowingPage.vue'),
  },
  {
    path: 'pagesB/user/coupon/coupon-list',
    title: '优惠券',
    loadComponent: () => import('./pages/coupons/CouponListPage.vue'),
  },
  {
    path: 'pagesB/user/collection/collection',
    title: '收藏',
    loadComponent: () => import('./pages/favourites/CollectionPage.vue'),
  },
  {
    path: 'pagesB/user/points/points',
    title: '积分',
    loadComponent: () => import('./pages/points/PointsCenterPage.vue'),
  },
  {
    path: 'pagesB/user/points/exchange',
    title: '积分兑换',
    loadComponent: () => import('./pages/points/PointsExchangePage.vue'),
  },
  {
    path: 'pagesB/user/points/exchange-detail',
    title: '兑换详情',
    loadComponent: () => import('./pages/points/ExchangeDetailPage.vue'),
  },
  {
    path: 'pagesB/user/points/detail',
    title: '积分明细',
    loadComponent: () => import('./pages/points/PointsDetailPage.vue'),
  },
  {
    path: 'pagesB/user/points/tasks',
    title: '积分任务',
    loadComponent: () => import('./pages/points/TaskCenterPage.vue'),
  },
  {
    path: 'pagesB/user/settings/settings',
    title: '设置',
    loadComponent: () => import('./pages/settings/SettingsPage.vue'),
    noScroll: true,
  },
  {
    path: 'pagesB/user/account-deletion/account-deletion',
    title: '注销账号',
    loadComponent: () => import('./pages/settings/AccountDeletionPage.vue'),
  },
  {
    path: 'pagesB/user/feedback/create-feedback',
    title: '意见反馈',
    loadComponent: () => import('./pages/feedback/CreateFeedbackPage.vue'),
  },
  {
    path: 'pagesB/user/feedback/feedback-list',
    title: '反馈列表',
    loadComponent: () => import('./pages/feedback/FeedbackListPage.vue'),
  },
  {
    path: 'pagesB/user/feedback/feedback-detail',
    title: '反馈详情',
    loadComponent: () => import('./pages/feedback/FeedbackDetailPage.vue'),
  },
  { path: 'pagesB/user/about/about', title: '关于我们', loadComponent: () => import('./pages/settings/AboutPage.vue') },
  {
    path: 'pagesB/user/system-permissions/system-permissions',
    title: '系统权限',
    loadComponent: () => import('./pages/settings/PermissionsPage.vue'),
  },
  {
    path: 'pagesB/user/user-agreement/user-agreement',
    title: '用户协议',
    loadComponent: () => import('./pages/settings/AgreementPage.vue'),
    noScroll: true,
    noBounce: true,
  },
  {
    path: 'pagesB/user/family/family',
    title: '我的分享',
    loadComponent: () => import('./pages/sharing/SharesPage.vue'),
  },
  {
    path: 'pagesB/user/my-activities/my-activities',
    title: '我的活动',
    loadComponent: () => import('./pages/activities/MyActivitiesPage.vue'),
  },
  { path: 'pagesB/webview/webview', title: '网页', loadComponent: () => import('./pages/web-page/WebPage.vue') },

  // Pages for devices
  {
    path: 'pagesC/device/my-devices/my-devices',
    title: '我的设备',
    loadComponent: () => import('./pages/my-devices/MyDevicesPage.vue'),
    noBounce: true,
  },
  {
    path: 'pagesC/device/add-device/add-device',
    title: '添加设备',
    loadComponent: () => import('./pages/add-device/AddDevicePage.vue'),
    noBounce: true,
  },
  {
    path: 'pagesC/device/device-config/device-config',
    title: '设备配置',
    loadComponent: () => import('./pages/add-device/DeviceConfigPage.vue'),
  },
  {
    path: 'pagesC/device/device-rename/device-rename',
    title: '重命名设备',
    loadComponent: () => import('./pages/device-setup/DeviceSetupPage.vue'),
  },
  {
    path: 'pagesC/device/device-info/device-info',
    title: '设备信息',
    loadComponent: () => import('./pages/my-devices/DeviceInfoPage.vue'),
  },
  {
    path: 'pagesC/device/history-data/history-data',
    title: '历史数据',
    loadComponent: () => import('./pages/device-history/HistoryDataPage.vue'),
    noBounce: true,
  },
  {
    path: 'pagesC/device/consumable-detail/consumable-detail',
    title: '耗材详情',
    loadComponent: () => import('./pages/consumables/ConsumableDetailPage.vue'),
  },
  {
    path: 'pagesC/device/consumable-list/consumable-list',
    title: '耗材列表',
    loadComponent: () => import('./pages/consumables/ConsumableListPage.vue'),
  },

  // Pages for pets, plants, spaces and breeds
  {
    path: 'pagesD/pet/add-pet/add-pet',
    title: '添加宠物',
    loadComponent: () => import('./pages/pets/add/AddPetPage.vue'),
    noScroll: true,
    noBounce: true,
  },
  {
    path: 'pagesD/pet/edit-pet/edit-pet',
    title: '编辑宠物',
    loadComponent: () => import('./pages/pets/edit/EditPetPage.vue'),
    noScroll: true,
    noBounce: true,
  },
  {
    path: 'pagesD/pet/pet-info/pet-info',
    title: '宠物信息',
    loadComponent: () => import('./pages/pets/MyPetsPage.vue'),
    noScroll: true,
  },
  {
    path: 'pagesD/pet/pet-info-detail/pet-info-detail',
    title: '宠物详情',
    loadComponent: () => import('./pages/pets/PetPage.vue'),
  },
  {
    path: 'pagesD/pet/img2img/img2img',
    title: '修改卡通图',
    loadComponent: () => import('./pages/ai-pictures/PetCartoonPage.vue'),
    noScroll: true,
  },
  {
    path: 'pagesD/pet/pet-memory/pet-memory',
    title: '宠物回忆',
    loadComponent: () => import('./pages/albums/PetAlbumsPage.vue'),
  },
  {
    path: 'pagesD/pet/pet-album-list/pet-album-list',
    title: '宠物相册',
    loadComponent: () => import('./pages/albums/AlbumListPage.vue'),
  },
  {
    path: 'pagesD/pet/meme-generator/meme-generator',
    title: '表情包生成器',
    loadComponent: () => import('./pages/ai-pictures/StickerPage.vue'),
  },
  {
    path: 'pagesD/pet/growth-track/growth-track',
    title: '成长轨迹',
    loadComponent: () => import('./pages/growth/GrowthTrackPage.vue'),
  },
  {
    path: 'pagesD/pet/growth-track/add-record',
    title: '添加记录',
    loadComponent: () => import('./pages/growth/RecordPage.vue'),
  },
  {
    path: 'pagesD/plant/add-plant/add-plant',
    title: '添加植物',
    loadComponent: () => import('./pages/plants/AddPlantPage.vue'),
  },
  {
    path: 'pagesD/plant/my-plants/my-plants',
    title: '我的植物',
    loadComponent: () => import('./pages/plants/MyPlantsPage.vue'),
  },
  {
    path: 'pagesD/space/my-space/my-space',
    title: '我的空间',
    loadComponent: () => import('./pages/space/MySpacePage.vue'),
    noBounce: true,
  },
  {
    path: 'pagesD/space/add-space/add-space',
    title: '添加空间',
    loadComponent: () => import('./pages/space-wizard/AddSpacePage.vue'),
    noScroll: true,
  },
  {
    path: 'pagesD/space/space-select/space-select',
    title: '选择空间',
    loadComponent: () => import('./pages/space-choice/SpaceSelectPage.vue'),
  },
  {
    path: 'pagesD/space/img2img/img2img',
    title: '图片转换',
    loadComponent: () => import('./pages/ai-pictures/SpaceCartoonPage.vue'),
    noScroll: true,
  },
  {
    path: 'pagesD/knowledge/category-list/category-list',
    title: '知识分类',
    loadComponent: () => import('./pages/handbook/HandbookPage.vue'),
    noScroll: true,
  },
  {
    path: 'pagesD/knowledge/breed-detail/breed-detail',
    title: '品种详情',
    loadComponent: () => import('./pages/handbook/BreedPage.vue'),
  },

  // Pages for the community, for sharing and for AI features
  {
    path: 'pagesE/community/detail',
    title: '帖子详情',
    loadComponent: () => import('./pages/community/PostPage.vue'),
  },
  {
    path: 'pagesE/community/forum-detail',
    title: '论坛详情',
    loadComponent: () => import('./pages/community/ArticlePage.vue'),
    keyboardResize: true,
  },
  {
    path: 'pagesE/community/question-detail',
    title: '问题详情',
    loadComponent: () => import('./pages/community/question/QuestionPage.vue'),
  },
  {
    path: 'pagesE/community/activity-detail',
    title: '活动详情',
    loadComponent: () => import('./pages/community/activity/ActivityPage.vue'),
  },
  {
    path: 'pagesE/community/knowledge-detail',
    title: '知识详情',
    loadComponent: () => import('./pages/community/KnowledgePage.vue'),
  },
  {
    path: 'pagesE/community/publish',
    title: '发布',
    loadComponent: () => import('./pages/publishing/PublishPage.vue'),
  },
  {
    path: 'pagesE/community/publish-question',
    title: '发布问题',
    loadComponent: () => import('./pages/publishing/PublishQuestionPage.vue'),
    keyboardResize: true,
  },
  {
    path: 'pagesE/community/publish-idea',
    title: '发布想法',
    loadComponent: () => import('./pages/publishing/idea/PublishIdeaPage.vue'),
    keyboardResize: true,
  },
  {
    path: 'pagesE/community/publish-article',
    title: '发布文章',
    loadComponent: () => import('./pages/publishing/article/PublishArticlePage.vue'),
    keyboardResize: true,
  },
  {
    path: 'pagesE/community/search',
    title: '搜索',
    loadComponent: () => import('./pages/community-search/SearchPage.vue'),
  },
  {
    path: 'pagesE/community/search-result',
    title: '搜索结果',
    loadComponent: () => import('./pages/community-search/SearchResultPage.vue'),
  },
  {
    path: 'pagesE/share/create-share/create-share',
    title: '创建分享',
    loadComponent: () => import('./pages/sharing/CreateSharePage.vue'),
  },
  {
    path: 'pagesE/share/share-receive/share-receive',
    title: '接收分享',
    loadComponent: () => import('./pages/sharing/ReceiveSharePage.vue'),
  },
  {
    path: 'pagesE/pet/ai-list/ai-list',
    title: 'AI列表',
    loadComponent: () => import('./pages/ai-menu/AiMenuPage.vue'),
    noSwipeBack: true,
  },
  {
    path: 'pagesE/pet/ai-selector/ai-selector',
    title: 'AI选宠',
    loadComponent: () => import('./pages/ai-quizzes/PetChoicePage.vue'),
    noSwipeBack: true,
  },
  {
    path: 'pagesE/pet/pet-recognition/pet-recognition',
    title: '宠物识别',
    loadComponent: () => import('./pages/assistants/PetRecognitionPage.vue'),
    noSwipeBack: true,
    keyboardResize: true,
    unitBase: { width: 350, above: 600 },
  },
  {
    path: 'pagesE/pet/ai-personality/ai-personality',
    title: '宠物专属性格测试',
    loadComponent: () => import('./pages/ai-quizzes/PersonalityPage.vue'),
    noSwipeBack: true,
  },

  // Pages for notices, chats and friends
  {
    path: 'pagesF/message/message',
    title: '消息',
    loadComponent: () => import('./pages/notices/NoticesPage.vue'),
    noScroll: true,
  },
  {
    path: 'pagesF/message/chat',
    title: '聊天',
    loadComponent: () => import('./pages/chat/ChatPage.vue'),
    noScroll: true,
    keyboardResize: true,
  },
  {
    path: 'pagesF/message/chat-info',
    title: '聊天信息',
    loadComponent: () => import('./pages/chats/ChatInfoPage.vue'),
  },
  {
    path: 'pagesF/message/start-chat',
    title: '发起聊天',
    loadComponent: () => import('./pages/chats/StartChatPage.vue'),
    noScroll: true,
  },
  {
    path: 'pagesF/message/add-friend',
    title: '添加好友',
    loadComponent: () => import('./pages/friends/AddFriendPage.vue'),
    noScroll: true,
  },
  { path: 'pagesF/message/qrcode', title: '二维码', loadComponent: () => import('./pages/friends/FriendCardPage.vue') },
  {
    path: 'pagesF/message/scan',
    title: '扫一扫',
    loadComponent: () => import('./pages/friends/ScanPage.vue'),
    noScroll: true,
    noBounce: true,
  },

  // The page of one space, which is a tank, terrarium or cage with its pets and devices
  {
    path: 'pagesG/pet-detail/pet-detail',
    title: '空间详情',
    loadComponent: () => import('./pages/space-detail/SpaceDetailPage.vue'),
    noBounce: true,
    unitBase: { width: 350, above: 600 },
  },

  // Pages of the shop
  {
    path: 'pagesH/category/category',
    title: '分类',
    loadComponent: () => import('./pages/shop/list/CategoryPage.vue'),
  },
  { path: 'pagesH/cart/cart', title: '购物车', loadComponent: () => import('./pages/shop/cart/CartPage.vue') },
  {
    path: 'pagesH/product/product',
    title: '商品详情',
    loadComponent: () => import('./pages/shop/product/ProductPage.vue'),
  },
  { path: 'pagesH/search/search', title: '搜索', loadComponent: () => import('./pages/shop/search/SearchPage.vue') },
  {
    path: 'pagesH/search/search-result',
    title: '搜索结果',
    loadComponent: () => import('./pages/shop/search/SearchResultPage.vue'),
  },
  {
    path: 'pagesH/order/order',
    title: '订单',
    loadComponent: () => import('./pages/shop/buying/OrderConfirmPage.vue'),
  },
  {
    path: 'pagesH/cashier/cashier',
    title: '收银台',
    loadComponent: () => import('./pages/shop/buying/CashierPage.vue'),
  },
  {
    path: 'pagesH/payment/payment-result',
    title: '支付结果',
    loadComponent: () => import('./pages/shop/buying/PaymentResultPage.vue'),
  },
  {
    path: 'pagesH/address/address-list',
    title: '地址管理',
    loadComponent: () => import('./pages/addresses/AddressListPage.vue'),
  },
  {
    path: 'pagesH/address/address-form',
    title: '编辑地址',
    loadComponent: () => import('./pages/addresses/AddressFormPage.vue'),
  },
]
