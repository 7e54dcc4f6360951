import { readTimeout } from 'app/data/http'
import { useServices } from 'app/services'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { onScopeDispose, ref } from 'vue'
import { typeOf } from './field-list'

const pause = 1000

/** Asks the server about a typed value, when the field's type names a route for it. Gives what is wrong with the value. */
export function useServerCheck(field: FieldDef) {
  const { http } = useServices()
  const settings = (field.type as unknown as Record<string, { serverValidateUrl?: string }> | undefined)?.[typeOf(field)]
  const fault = ref<string>()
  let latest: unknown
  let timer: ReturnType<typeof setTimeout>
  onScopeDispose(() => clearTimeout(timer))

  function check(value: unknown) {
    clearTimeout(timer)
    fault.value = undefined
    latest = value
    if (settings?.serverValidateUrl && (value ?? '') !== '') timer = setTimeout(() => ask(settings.serverValidateUrl!, value), pause)
  }

  async function ask(route: string, keyword: unknown) {
    const reply = await http
      .post<{ status?: string; message?: string }>(route, { keyword }, { timeout: readTimeout })
      .catch(() => undefined)
    if (reply?.status === 'error' && keyword === latest) fault.value = reply.message
  }
  return { fault, check }
}
