import { expect, test } from 'vitest'
import {
  areMetricsComplete,
  serialiseMetric,
  createGrowthMetrics,
  fillMetrics,
  type StoredMetricValue,
} from './growth-fields'

const prepare = (dataType: string, validationRule = {}, fields = {}) =>
  createGrowthMetrics([{ metricCode: 'm', metricName: '指标', dataType, validationRule, ...fields }])

const options = ['A', 'B', '其他']

test.each<[string, object, Partial<StoredMetricValue>, unknown]>([
  ['NUMBER', {}, { stringValue: '3.25' }, '3.25'],
  ['NUMBER', {}, { stringValue: null, numberValue: 3.5 }, '3.5'],
  ['NUMBER', {}, { stringValue: '.50' }, '0.5'],
  ['BOOLEAN', {}, { stringValue: 'true' }, true],
  ['BOOLEAN', {}, { booleanValue: false }, null],
  ['TIME', {}, { timeValue: '08:30:00' }, '08:30'],
  ['DATETIME', {}, { datetimeValue: '2024-03-05 08:30' }, '2024-03-05 08:30'],
  ['JSON', { options }, { stringValue: '自己写的' }, '自己写的'],
  ['GROUP', { options, multi: true }, { stringValue: 'A,B' }, 'A,B'],
  ['GROUP', { options, multi: true }, { stringValue: 'A,自己,写的' }, 'A,自己,写的'],
])('fills a %s field with rule %o from %o, and saves %o', (dataType, rule, stored, saved) => {
  const metrics = prepare(dataType, rule)
  fillMetrics(metrics, [{ metricCode: 'm', ...stored }])
  expect(serialiseMetric(metrics[0])).toBe(saved)
})

test.each([
  ['no value', prepare('STRING'), {}, false],
  ['a value', prepare('STRING'), { metricValue: '散步' }, true],
  ['an error message', prepare('NUMBER'), { metricValue: '999', validationError: '数值不能超过999' }, false],
  ['only a switch that is off', prepare('BOOLEAN'), { metricValue: false }, false],
  ['其他 without own text', prepare('JSON', { options }), { metricValue: '其他', otherValue: ' ' }, false],
  ['其他 with own text', prepare('JSON', { options }), { metricValue: '其他', otherValue: '游泳' }, true],
  [
    'a required switch off beside a value',
    [...prepare('BOOLEAN', { isRequired: 1 }), ...prepare('STRING')],
    { metricValue: false },
    false,
  ],
])('checks whether a record with %s can be saved', (_, metrics, values, canSave) => {
  Object.assign(metrics[0], values)
  expect(areMetricsComplete(metrics)).toBe(canSave)
})
