import { useServices } from 'app/services'
import { computed } from 'vue'

/** The other folders of the container through which one came, for "More". */
export function useNeighbours(folderId: string) {
  const { navigator, vyxShell } = useServices()
  const neighbours = computed(() => vyxShell.getAvailablePageLinks(folderId))
  return {
    neighbours,
    openNeighbour(position: number) {
      const { id, targetBusinessId } = neighbours.value[position]!
      return navigator.openFolder(id, targetBusinessId ? { targetBusinessId } : {})
    },
  }
}
