import { createApp, h } from 'vue'

// The smallest possible Vue app. The benchmark compares the start of the real app with it.
createApp({ render: () => h('h1', 'Tessivo') }).mount('#app')
