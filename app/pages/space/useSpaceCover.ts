import { computed, ref } from 'vue'
import { attempt } from '../../composables/attempt'
import { choosePicture, chosenPictures, sendPicture } from '../../data/general/chosen-pictures'
import { updateCover, type SpaceRecord } from '../../data/spaces/space'
import { chooseImages } from '../../services/media-choice'
import { getErrorMessage } from '../../services/reply'
import { showToast, useAsk } from '../../shell/overlays'
import type { MediaSource } from '../../shell/media'
import { counted } from './counted'
import type { SpaceList } from './useSpaceList'

/** The sheet in which the owner changes a space's cover. */
export function useSpaceCover({ spaces, change }: SpaceList) {
  const ask = useAsk()
  const isOpen = ref(false)
  const spaceId = ref<number>()
  const space = computed(() => spaces.value.find(({ id }) => id === spaceId.value))

  function openCoverSheet({ id }: SpaceRecord) {
    spaceId.value = id
    isOpen.value = true
  }
  const closeCoverSheet = () => void (isOpen.value = false)

  async function uploadSpaceCover(source: MediaSource) {
    const target = space.value!
    try {
      const [picture] = await chooseImages({ sourceType: [source] })
      await choosePicture(target.id, picture)
    } catch (failure) {
      return showToast({ title: getErrorMessage(failure, '更新失败') })
    }
    await send(target)
  }

  const update = (to: SpaceRecord, cover: string) => counted('修改空间封面', to, updateCover(to.id, cover))

  /** Takes its time on a slow network, and the user goes on meanwhile: also to another picture, which then counts. */
  async function send(target: SpaceRecord) {
    let isNewest = true
    const call = async () => {
      const reply = await sendPicture(target.id, (_, url) => update(target, url))
      isNewest = !!reply
      return reply ?? { code: 0 }
    }
    if ((await attempt(call, { failed: '更新失败' })) && isNewest) showToast({ title: '封面更新成功' })
  }

  async function deleteSpaceCover() {
    const target = space.value!
    const { id, defaultSpaceImg } = target
    const isDefault = await ask({
      title: '删除封面',
      content: '确定要删除该空间的封面图片吗？',
      icon: 'ri:image-line',
      deed: () => update(target, defaultSpaceImg),
      failed: '恢复失败',
      refused: '恢复默认封面失败',
    })
    if (!isDefault) return
    change(id, { spaceImag: defaultSpaceImg })
    showToast({ title: '已恢复默认封面' })
  }

  return {
    isOpen,
    space,
    /** The one of the open sheet. */
    picture: computed(() => chosenPictures.get(spaceId.value!)),
    isSending: (id: number) => !!chosenPictures.get(id)?.isSending,
    openCoverSheet,
    closeCoverSheet,
    uploadSpaceCover,
    sendAgain: () => send(space.value!),
    deleteSpaceCover,
  }
}
export type SpaceCover = ReturnType<typeof useSpaceCover>
