import { send } from '../../shell/http'
import { log } from '../../shell/log'

/** The packaged tree of provinces, cities and districts. Codes are text: six digits for a province, else twelve. */
export interface Province {
  province: string
  code: string
  citys: { city: string; code: string; areas: { area: string; code: string }[] }[]
}

export interface RegionRecord {
  province: string
  /** "" in the record of a province, as are all finer fields. */
  city: string
  district: string
  provinceCode: string
  cityCode: string
  districtCode: string
}

let loaded: Province[] | undefined

/** The whole tree, read once; an empty list when it cannot be read now. */
export async function loadRegions(): Promise<Province[]> {
  if (loaded) return loaded
  try {
    const { status, body } = await send({ url: '/static/address/ChinaCitys.json' })
    if (status === 200 && Array.isArray(body)) return (loaded = body as Province[])
    log('error', 'data/region', `加载失败，状态码: ${status}`)
  } catch (error) {
    log('error', 'data/region', error)
  }
  return []
}

export async function findAreaByCode(areaCode: string | number): Promise<RegionRecord | null> {
  if (!areaCode) return null
  const wanted = String(areaCode)
  for (const { province, code: provinceCode, citys } of await loadRegions()) {
    const found = { province, city: '', district: '', provinceCode, cityCode: '', districtCode: '' }
    for (const { city, code: cityCode, areas } of citys) {
      const area = areas.find(({ code }) => code === wanted)
      if (area) return { ...found, city, cityCode, district: area.area, districtCode: area.code }
      if (cityCode === wanted) return { ...found, city, cityCode }
    }
    if (provinceCode === wanted) return found
  }
  log('warn', 'data/region', '💡 提示：请检查地区码格式是否为12位数字字符串')
  return null
}

/** "北京市 东城区"; "" for a code that is nowhere. */
export async function getFullAreaName(areaCode: string | number): Promise<string> {
  const { province, city, district } = (await findAreaByCode(areaCode)) ?? {}
  return [province, city !== province && city, district].filter(Boolean).join(' ')
}
