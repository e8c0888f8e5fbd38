import { ref, type Ref } from 'vue'

export const copyOf = <Value>(value: Value): Value => JSON.parse(JSON.stringify(value)) as Value

/** The plans of a sheet that edits them; what it holds is a copy until its host takes it. */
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
