/// <reference types="vite/client" />

declare module '*.vue' {
  import type { DefineComponent } from 'vue'

  const component: DefineComponent<Record<string, unknown>, Record<string, unknown>, unknown>
  export default component
}

/** A page of `docs/`, as markup. */
declare module '*.md' {
  const markup: string
  export default markup
}
