// npm run dev: the app with live reload against a local backend that restarts itself.
import { spawn } from 'node:child_process'
import { install, root, run } from './prepare.mjs'

install()
run('art/build.mjs')
const port = process.env.PORT || '8080'
const start = (...args) =>
  spawn(process.execPath, args, { cwd: root, stdio: 'inherit', env: { ...process.env, PORT: port } })

const children = [
  start('node_modules/tsx/dist/cli.mjs', 'watch', '--clear-screen=false', 'backend/main.ts'),
  start('node_modules/vite/bin/vite.js', '--clearScreen=false'),
]
const stop = () => children.forEach((child) => child.kill())
for (const child of children) child.on('exit', stop)
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, stop)
console.log('The gallery of components: http://localhost:5173/gallery/')
