import { Readable } from 'node:stream'
import type { FastifyReply, FastifyRequest } from 'fastify'

type Elements = Iterable<unknown> | AsyncIterable<unknown>

/**
 * Answers with a list, an element a line, as they come. The whole text of a long answer may be longer than a text can be. What
 * fails before the first element is answered like any failure; later the connection breaks off.
 */
export async function sendStreamed(request: FastifyRequest, reply: FastifyReply, elements: Elements): Promise<FastifyReply> {
  const lines = listLines(elements)
  const { value: first } = await lines.next()
  return reply.type('application/json; charset=utf-8').send(Readable.from(allLines()))

  async function* allLines() {
    yield first
    try {
      yield* lines
    } catch (failure) {
      console.error(request.method, request.routeOptions.url, 'broke off:', failure)
      throw failure
    }
  }
}

async function* listLines(elements: Elements): AsyncGenerator<string, void> {
  let before = '['
  for await (const element of elements) {
    yield `${before}${JSON.stringify(element) ?? 'null'}`
    before = ',\n'
  }
  yield before === '[' ? '[]' : ']'
}
