import { useServices } from 'app/services'
import { computed } from 'vue'

/** The other folders of the container through which one came, for "More". */
export function useNeighbours(folderId: string) {
  const { navigator, vyxShell } = useServices()
  // What was opened from the settings lies in no container.
  const neighbours = computed(() => (navigator.viewStates.at(-1)?.path ? [] : vyxShell.getAvailablePageLinks(folderId)))
  return {
    neighbours,
    openNeighbour(position: number) {
      const { id, targetBusinessId } = neighbours.value[position]!
      return navigator.openFolder(id, targetBusinessId ? { targetBusinessId } : {})
    },
  }
}
