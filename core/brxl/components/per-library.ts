import type { BoundDoctypes, DoctypeArgs, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { createExpressionService } from 'core/utils/vyx-expression'

/** Makes one component for each library, when it is first asked for. While the library itself is being made, nothing is. */
export function perLibrary<Component>(make: (vyxDoctypes: VyxDoctypes) => Component): (vyxDoctypes: VyxDoctypes) => Component {
  const components = new WeakMap<VyxDoctypes, Component>()
  return (vyxDoctypes) => {
    const known = components.get(vyxDoctypes)
    if (known) return known
    const component = make(vyxDoctypes)
    components.set(vyxDoctypes, component)
    return component
  }
}

/** The library's one expression service. */
export const expressionsOf = perLibrary((vyxDoctypes) => createExpressionService(vyxDoctypes))

/** The same members without the first argument, all answering for one business. */
export function bindDoctypes(vyxDoctypes: VyxDoctypes, args: DoctypeArgs): BoundDoctypes {
  const members = Object.entries(vyxDoctypes) as [string, (args: DoctypeArgs) => unknown][]
  return Object.fromEntries(members.map(([name, member]) => [name, member(args)])) as unknown as BoundDoctypes
}
