import { expect, test } from 'vitest'
import type { DeviceLogRecord } from './device'
import { formatMessageDetails, toMessageEntry, getEventConfig, formatLogContent } from './device-messages'

const events = [
  { id: 'filter_fault', name: '滤芯', description: '该换了', level: 'warning' },
  { id: 'door', name: '舱门', level: 'emergency' },
  { id: 'over_tds', name: '' },
]
test.each([
  ['water_leak', '漏水告警', 'emergency'],
  ['over_heat', 'over_heat', 'warning'],
  ['hello', 'hello', 'info'],
  ['filter_fault', '滤芯', 'emergency'],
  ['door', '舱门', 'emergency'],
  ['over_tds', 'over_tds', 'warning'],
])('returns the name and the level of the event %s: %s, %s', (id, name, level) => {
  expect(getEventConfig(id, events)).toMatchObject({ id, name, level })
})

test.each([
  ['{"power":true,"gear":2,"note":"","lamp":{"on":false}}', 'power：开启，gear：2，lamp：{"on":false}'],
  [{ power: false, gear: null }, 'power：关闭'],
  ['{}', '{}'],
  ['照明：开启', '照明：开启'],
  ['42', '42'],
  ['null', 'null'],
  [undefined, '操作记录'],
])('formats the log entry %o as %s', (content, text) => expect(formatLogContent(content)).toBe(text))

test('formats all details of a message', () => {
  const timestamp = new Date(2030, 0, 2, 3, 4, 5).getTime()
  const log: DeviceLogRecord = { id: 1, type: 'WRITE_PROPERTY', content: '照明：开启', createTime: timestamp }
  const entry = toMessageEntry(log)
  expect(entry).toMatchObject({ title: '设置属性', timestamp })
  expect(formatMessageDetails({ ...entry, data: {} })).toBe('时间: 2030-01-02 03:04:05\n\n内容: 照明：开启')
  expect(formatMessageDetails({ ...entry, deviceName: '主灯', eventId: 'leak', data: { at: 1 } })).toBe(
    '时间: 2030-01-02 03:04:05\n\n设备: 主灯\n\n事件ID: leak\n\n内容: 照明：开启\n\n详细信息:\n{\n  "at": 1\n}',
  )
})

test('creates unique ids for log entries without an id, and parses times that are text', () => {
  const entries = ['08:15:00', '08:15:01'].map((time) =>
    toMessageEntry({ type: 'INVOKE_FUNCTION', content: '喂食', createTime: `2030-01-02 ${time}` }),
  )
  expect(entries[0].id).not.toBe(entries[1].id)
  expect(entries[1].timestamp - entries[0].timestamp).toBe(1000)
})
