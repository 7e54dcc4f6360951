import { setImmediate } from 'node:timers/promises'

/** Hands on an element of a long answer. Fails once nobody listens any more, and so ends the work between two of its steps. */
export type Tell = (element: unknown) => Promise<void>

/** A long answer, element by element, as the work tells them. Between two of them the server is there for others. */
export async function* elementsOf(work: (tell: Tell) => Promise<void>): AsyncGenerator<unknown, void> {
  const { readable, writable } = new TransformStream<unknown, unknown>()
  const writer = writable.getWriter()
  // Its state is asked by each `tell`.
  writer.closed.catch(() => {})
  const tell: Tell = async (element) => {
    await writer.write(element)
    // The embedded database answers without ever letting the server look for other requests.
    await setImmediate()
  }
  work(tell)
    .then(
      () => writer.close(),
      (failure) => writer.abort(failure),
    )
    .catch(() => {})
  yield* readable
}
