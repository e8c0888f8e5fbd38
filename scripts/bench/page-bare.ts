import { createApp, h } from 'vue'

// The least that the framework can show.
createApp({ render: () => h('h1', 'Tessivo') }).mount('#app')
