import { useServices } from 'app/services'
import { ref } from 'vue'

/** What the user has to mend first, and the name of the box where he does it. */
interface Fault {
  message: string
  name: string
}

/**
 * What a button or form does that asks the server: once at a time, under the loader, with its failure shown.
 * `findFault` gives what the user has to mend first.
 */
export function useSubmit(work: () => Promise<unknown>, findFault?: () => Fault | undefined) {
  const { dialogs, loader } = useServices()
  const isBusy = ref(false)

  async function submit() {
    if (isBusy.value) return
    const fault = findFault?.()
    if (fault) return tell(fault)
    isBusy.value = true
    try {
      await loader.during(work)
    } catch (failure) {
      dialogs.showAlert(failure as Error)
    } finally {
      isBusy.value = false
    }
  }
  return { isBusy, submit }

  /** Afterwards one goes on typing where something is missing. */
  async function tell({ message, name }: Fault) {
    await dialogs.showAlert({ message })
    document.activeElement?.closest('form')?.querySelector<HTMLElement>(`[name="${name}"]`)?.focus()
  }
}

/** The first value that is missing. Blanks count as a value. */
export function firstEmpty<Values extends object>(values: Values, messages: { [Name in keyof Values]?: string }): Fault | undefined {
  const name = (Object.keys(messages) as (keyof Values & string)[]).find((each) => !values[each])
  return name && { message: messages[name]!, name }
}
