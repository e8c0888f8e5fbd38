import { sendHttpRequest } from '../../shell/http'
import { log } from '../../shell/log'

/**
 * A province with its cities and districts, read from a file of the app. The code of a province has 6 digits, the
 * others have 12.
 */
export interface Province {
  province: string
  code: string
  citys: { city: string; code: string; areas: { area: string; code: string }[] }[]
}

export interface RegionRecord {
  province: string
  /** Empty if the region is a whole province. Then the district is empty too. */
  city: string
  district: string
  provinceCode: string
  cityCode: string
  districtCode: string
}

let cachedRegions: Province[] | undefined

/** Loads all provinces. Reads the file only once. Returns an empty list if the file can't be read. */
export async function loadRegions(): Promise<Province[]> {
  if (cachedRegions) return cachedRegions
  try {
    const { status, body } = await sendHttpRequest({ url: '/static/address/ChinaCitys.json' })
    if (status === 200 && Array.isArray(body)) return (cachedRegions = body as Province[])
    log('error', 'data/region', `加载失败，状态码: ${status}`)
  } catch (error) {
    log('error', 'data/region', error)
  }
  return []
}

export async function findAreaByCode(areaCode: string | number): Promise<RegionRecord | null> {
  if (!areaCode) return null
  const wantedCode = String(areaCode)
  for (const { province, code: provinceCode, citys } of await loadRegions()) {
    const provinceRecord = { province, city: '', district: '', provinceCode, cityCode: '', districtCode: '' }
    for (const { city, code: cityCode, areas } of citys) {
      const area = areas.find(({ code }) => code === wantedCode)
      if (area) return { ...provinceRecord, city, cityCode, district: area.area, districtCode: area.code }
      if (cityCode === wantedCode) return { ...provinceRecord, city, cityCode }
    }
    if (provinceCode === wantedCode) return provinceRecord
  }
  log('warn', 'data/region', '💡 提示：请检查地区码格式是否为12位数字字符串')
  return null
}

/** Returns the name of a region, such as "北京市 东城区". Returns an empty text for an unknown code. */
export async function getFullAreaName(areaCode: string | number): Promise<string> {
  const { province, city, district } = (await findAreaByCode(areaCode)) ?? {}
  return [province, city !== province && city, district].filter(Boolean).join(' ')
}
