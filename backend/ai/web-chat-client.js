/**
 * Replaces the chat of the external service for AI assistants. It says that it is only a demo, and answers only the
 * questions in `HELP`. Its options are kept in `window.webChat`.
 */

/** Each entry has a question, a pattern that recognises similar ones, and the answer. The first match counts. */
const HELP = [
  [
    '设备离线了怎么办？',
    /离线|掉线|连不上|断网/,
    '先看设备有没有通电，再看路由器是不是换了名字或密码。换过的话，把设备重新添加一次就好。',
  ],
  [
    '怎么添加设备？',
    /设备|绑定|联网|配网|wi-?fi/i,
    '在首页右上角点「＋」，选「添加设备」，让设备通电并靠近手机，跟着提示做就好。',
  ],
  [
    '怎么和家人一起照顾？',
    /分享|家人|一起|邀请/,
    '在首页的空间卡片上点分享，把邀请发给家人。发出的和收到的邀请，都在「我的」里的「我的分享」。',
  ],
  [
    '怎么照顾宠物和植物？',
    /养|喂|浇|水|照顾|病|吃|叶|鱼|猫|狗|鸟|龟|花/,
    '每个品种怎么养，首页的「养宠宝典」里都写着。也可以在「我的」里点「聊天」，直接问它自己。',
  ],
  [
    '怎么找真人帮忙？',
    /人工|真人|客服|反馈|投诉|问题/,
    '在「我的」里点「帮助与反馈」，写下遇到的事，可以附上照片。回复会出现在反馈列表里。',
  ],
]
const GREETINGS = {
  service: '我是本地演示客服。正式的智能客服接入以前，我只会回答下面这几件事。',
  recognition: '我是本地演示，还不会识别宠物。你可以发一张照片试试流程，我不会乱猜它的品种。',
}
const UNKNOWN = {
  service: '这件事我还不会，也不想乱答。可以在「我的」里的「帮助与反馈」告诉我们。',
  recognition: '这里是本地演示，只看得懂照片。点左边的「照片」，发一张试试。',
}

// In dark mode the page inverts all colours. White cards would then look like the background, so they get another
// colour.
const STYLE = `
.webchat { --card: #fff; --lift: 0 2px 10px rgb(38 84 50 / 8%); display: flex; flex-direction: column; height: 100%; }
.night .webchat { --card: #eff4ee; --lift: none; }
.webchat-talk { display: flex; flex: 1; flex-direction: column; gap: 14px; min-height: 0; padding: 16px; overflow-y: auto; overscroll-behavior: contain; }
.webchat-talk p { max-width: 80%; padding: 9px 15px; overflow-wrap: anywhere; background: var(--card); border-radius: 21px 21px 21px 6px; box-shadow: var(--lift); }
.webchat-talk .own { display: flex; gap: 8px; align-items: end; align-self: end; max-width: 86%; }
.webchat-talk .own p { max-width: none; color: #fff; background: #2f8442; border-radius: 21px 21px 6px; box-shadow: none; }
.webchat-talk .own .photo { max-width: 220px; max-height: 260px; border-radius: 21px 21px 6px; }
.webchat-talk .face { flex: none; width: 36px; height: 36px; object-fit: cover; border-radius: 50%; }
.webchat-ideas { display: flex; flex-wrap: wrap; gap: 10px; }
.webchat-ideas button { min-height: 44px; padding: 0 16px; font: inherit; color: #2a7837; background: var(--card); border: 0; border-radius: 22px; box-shadow: var(--lift); }
.webchat-entry { display: flex; gap: 6px; align-items: center; padding: 6px; margin: 4px 10px calc(16px + env(safe-area-inset-bottom)); background: var(--card); border-radius: 28px; box-shadow: var(--lift); }
.webchat-entry input:not([type=file]) { flex: 1; min-width: 0; height: 44px; padding: 0 14px; font: inherit; color: inherit; background: none; border: 0; outline: none; }
.webchat-entry label, .webchat-entry button { display: grid; flex: none; place-items: center; min-width: 44px; height: 44px; font: inherit; border: 0; border-radius: 22px; cursor: pointer; }
.webchat-entry label { padding: 0 14px; color: #2a7837; background: #e4f4e6; }
.webchat-entry label:focus-within { outline: 2px solid #51b459; }
.webchat-entry label input { position: absolute; opacity: 0; width: 1px; }
.webchat-entry button { padding: 0 18px; font-weight: 600; color: #fff; background: #2f8442; }
`

function createElement(name, properties, ...children) {
  const node = Object.assign(document.createElement(name), properties)
  node.append(...children)
  return node
}

window.WebChatClient = class {
  constructor(options) {
    if (!options.auth?.token || !options.config?.bot_id) throw new Error('a token and a bot are needed')
    this.options = options
    this.role = options.ui.chatBot.uploadable ? 'recognition' : 'service'
    window.webChat = this
  }

  showChatBot() {
    this.messageList = createElement('div', { className: 'webchat-talk', role: 'log' })
    const textField = createElement('input', { placeholder: '说点什么…', maxLength: 500, enterKeyHint: 'send' })
    const form = createElement(
      'form',
      { className: 'webchat-entry' },
      textField,
      createElement('button', { textContent: '发送' }),
    )
    form.onsubmit = (event) => {
      event.preventDefault()
      const message = textField.value.trim()
      if (message) this.answerQuestion(message)
      textField.value = ''
    }
    if (this.role === 'recognition') {
      const fileField = createElement('input', { type: 'file', ariaLabel: '发照片' })
      fileField.onchange = () => {
        if (fileField.files[0]) this.answerPhoto(fileField.files[0])
        fileField.value = ''
      }
      form.prepend(createElement('label', {}, '照片', fileField))
    }
    const { el } = this.options.ui.chatBot
    el.append(
      createElement('style', { textContent: STYLE }),
      createElement('div', { className: 'webchat' }, this.messageList, form),
    )

    this.addAnswer(`你好，${this.options.userInfo.nickname}！${GREETINGS[this.role]}`)
    if (this.role === 'service') {
      const suggestions = HELP.map(([question]) =>
        createElement('button', { textContent: question, onclick: () => this.answerQuestion(question) }),
      )
      this.messageList.append(createElement('div', { className: 'webchat-ideas' }, ...suggestions))
    }
  }

  appendMessage(node) {
    this.messageList.append(node)
    node.scrollIntoView({ block: 'end' })
  }

  addAnswer(text) {
    this.appendMessage(createElement('p', { textContent: text }))
  }

  /** Adds a message of the user, next to their picture. */
  addUserMessage(content) {
    const portrait = createElement('img', { className: 'face', src: this.options.userInfo.url, alt: '' })
    portrait.onerror = () => portrait.remove()
    this.appendMessage(createElement('div', { className: 'own' }, content, portrait))
  }

  answerQuestion(text) {
    this.addUserMessage(createElement('p', { textContent: text }))
    const entry =
      this.role === 'service' &&
      (HELP.find(([question]) => question === text) ?? HELP.find(([, pattern]) => pattern.test(text)))
    this.addAnswer(entry ? entry[2] : UNKNOWN[this.role])
  }

  answerPhoto(file) {
    const photo = createElement('img', { className: 'photo', src: URL.createObjectURL(file), alt: '发出的照片' })
    this.addUserMessage(photo)
    photo.onload = () =>
      this.addAnswer(
        `照片收到了，${photo.naturalWidth} × ${photo.naturalHeight}。我是本地演示，认不出品种，也不乱猜；接入识别服务后，答案会出现在这里。`,
      )
    photo.onerror = () => this.addAnswer('这张照片打不开，换一张试试。')
  }
}
