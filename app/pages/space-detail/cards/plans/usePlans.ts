import { ref, type Ref } from 'vue'

/** Plans to be edited on a copy. */
export const copyOf = <Value>(value: Value): Value => JSON.parse(JSON.stringify(value)) as Value

export function usePlans<Plan extends { enabled: boolean }>() {
  const list = ref([]) as Ref<Plan[]>
  /** The plan that is being changed; -1 for one that is to be added. */
  const editIndex = ref(-1)
  return {
    list,
    editIndex,
    toggle: (index: number): void => void (list.value[index].enabled = !list.value[index].enabled),
    remove: (index: number): void => void list.value.splice(index, 1),
  }
}
