/**
 * Days begin and timers go off by the clock of those who live with the animals, wherever this machine stands. Comes
 * before everything that reads a clock.
 */
const zone = process.env.TIME_ZONE || 'Asia/Shanghai'
try {
  new Intl.DateTimeFormat('zh', { timeZone: zone })
  process.env.TZ = zone
} catch {
  console.error(`There is no time zone "${zone}". Write it like TIME_ZONE=Asia/Shanghai`)
  process.exit(1)
}
