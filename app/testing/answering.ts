import type { Http } from 'app/data/http'
import { RequestError } from 'app/data/http'

type Answer = unknown | ((body: never) => unknown)

/** A server for tests: a reply, or a function of the body, for each route. Keeps what it was asked. */
export function answering(answers: Record<string, Answer>): Http & { asked: { route: string; body: any }[] } {
  const asked: { route: string; body: any }[] = []
  const answer = async (route: string, body?: unknown) => {
    asked.push({ route, body })
    if (!(route in answers)) throw new RequestError('There is nothing at this address.', 404)
    const given = answers[route]
    const reply = typeof given === 'function' ? await given(body) : given
    return structuredClone(reply)
  }
  return {
    asked,
    get: answer as Http['get'],
    getFile: answer as Http['getFile'],
    post: answer as Http['post'],
    upload: answer as Http['upload'],
    async postStreamed(route, body, { onElement }) {
      for (const element of (await answer(route, body)) as unknown[]) onElement(element)
    },
  }
}
