import { afterEach, expect, test, vi } from 'vitest'
import { buildDraftKey } from '../../services/session'
import { storage } from '../../shell/storage'
import { stubBackend } from '../../testing/backend'
import { mountPage, unmountAll } from '../../testing/mount'
import RecordPage from './RecordPage.vue'

afterEach(unmountAll)

test('restores the time and the video from a draft of an earlier app version', async () => {
  stubBackend({})
  const metric = { metricCode: 'length', metricName: '长度', value: 'length', label: '长度', dataType: 'NUMBER' }
  const metrics = [{ ...metric, metricValue: '9', validationRule: { min: 0.01, max: 999 }, validationError: '' }]
  const moment = { date: '2026-12-24', time: '18:30' }
  const draft = {
    code: 'size',
    name: '体长',
    metrics,
    photos: [],
    video: { url: '/sample-clips/cat.mp4', thumbUrl: '' },
    ...moment,
  }
  storage.set(buildDraftKey('growth_record_5'), draft)
  const { host } = mountPage(RecordPage, '/pages/test/test?petId=5&categoryId=1')
  await vi.waitFor(() => expect(host.textContent).toContain('2026-12-24'))
  expect(host.textContent).toContain('18:30')
  expect(host.querySelectorAll('[aria-label=移除]')).toHaveLength(1)
})
