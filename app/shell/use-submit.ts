import { useServices } from 'app/services'
import { ref } from 'vue'

/**
 * What a button or form does that asks the server: once at a time, under the loader, with its failure shown.
 * `findFault` gives the message for what the user has to mend first.
 */
export function useSubmit(work: () => Promise<unknown>, findFault?: () => string | undefined) {
  const { dialogs, loader } = useServices()
  const isBusy = ref(false)

  async function submit() {
    if (isBusy.value) return
    const fault = findFault?.()
    if (fault) return dialogs.showAlert({ message: fault })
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
}

/** The message for the first value that is missing. Blanks count as a value. */
export function firstEmpty<Values extends object>(values: Values, messages: Partial<Record<keyof Values, string>>): string | undefined {
  const missing = (Object.keys(messages) as (keyof Values)[]).find((name) => !values[name])
  return missing && messages[missing]
}
