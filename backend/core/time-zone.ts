/**
 * Sets the time zone in which days begin and timers run: that of the users, wherever this machine is. Must be imported
 * before any module that reads the time.
 */
const timeZone = process.env.TIME_ZONE || 'Asia/Shanghai'
try {
  new Intl.DateTimeFormat('zh', { timeZone })
  process.env.TZ = timeZone
} catch {
  console.error(`There is no time zone "${timeZone}". Write it like TIME_ZONE=Asia/Shanghai`)
  process.exit(1)
}
