import { PET } from '../../services/endpoints/pets'
import { PET_SPACE } from '../../services/endpoints/spaces'
import { request } from '../../services/request'
import { createRecordOnce } from '../general/create-once'
import { getMySpacePage, getSpaceDevices, type SpaceRecord } from './space'

export interface SpaceTemplate {
  id: number
  name: string
}

/** Lists the templates for spaces with pets of one category. */
export const listSpaceTemplates = (petCategoryId: number | string) =>
  request<SpaceTemplate[]>({ url: PET.CATEGORY_SPACE_TEMPLATES, data: { petCategoryId } })

/** Lists the templates for spaces with a device of this product. */
export const listSpaceTemplatesForDevice = (productId: string) =>
  request<SpaceTemplate[]>({ url: PET.GET_TEMPLATES_BYDEVICE, data: { productId } })

/** Lists the user's own spaces to which a device of this product can be added. */
export const listSpacesForNewDevice = (productId: string) =>
  request<Pick<SpaceRecord, 'id' | 'name' | 'createTime'>[]>({ url: PET_SPACE.GET_FOR_BIND, data: { productId } })

/** Creates a space and returns its id. */
export const createSpace = (
  space: Pick<SpaceRecord, 'name' | 'spaceTemplateId'> & Partial<Pick<SpaceRecord, 'catatoryId' | 'description'>>,
) =>
  createRecordOnce({
    kind: 'space',
    record: space,
    sendCreateRequest: () => request<number>({ url: PET_SPACE.CREATE, method: 'POST', data: space }),
    loadExistingRecords: () => getMySpacePage({ pageNo: 1, pageSize: 100 }),
    isDuplicate: ({ name, spaceTemplateId }) => name === space.name && spaceTemplateId === space.spaceTemplateId,
    isRecordEmpty: async ({ id }) => (await getSpaceDevices(id)).data?.length === 0,
  })
