/** Reads a list while it arrives. Each element is handed on when its last character is there, wherever lines and packets end. */
interface ListReader {
  read(text: string): void
  /** Whether the list has come to its end. */
  readonly isOver: boolean
}

export function createListReader(onElement: (element: unknown) => void): ListReader {
  /** What belongs to the element that has begun, and how far it was looked at. */
  let text = ''
  let at = 0
  let depth = 0
  let isInText = false

  return {
    read(more) {
      text += more
      while (at < text.length) step()
    },
    get isOver() {
      return depth === -1
    },
  }

  function step() {
    // A sign behind the end of what has arrived is looked at together with the next part.
    const signs = isInText ? /["\\]/g : /["[\]{},]/g
    signs.lastIndex = at
    const found = signs.exec(text)
    if (!found) {
      at = text.length
      return
    }
    const [sign] = found
    at = found.index + 1
    if (isInText) {
      if (sign === '\\') at++
      else isInText = false
    } else act(sign)
  }

  function act(sign: string) {
    if (sign === '"') isInText = true
    else if (sign === ',') {
      if (depth === 1) handOn(at - 1)
    } else if (sign === '[' || sign === '{') {
      if (++depth === 1) cut()
    } else if (--depth === 1) handOn(at)
    else if (depth === 0) {
      handOn(at - 1)
      depth = -1
    }
  }

  function handOn(end: number) {
    const element = text.slice(0, end).trim()
    cut()
    if (element) onElement(JSON.parse(element))
  }

  function cut() {
    text = text.slice(at)
    at = 0
  }
}

/** Reads the whole answer, and says whether it came to its end. */
export async function readList(body: ReadableStream<Uint8Array>, onElement: (element: unknown) => void): Promise<boolean> {
  const list = createListReader(onElement)
  const bytes = body.getReader()
  const decoder = new TextDecoder()
  for (let part = await bytes.read(); !part.done; part = await bytes.read()) list.read(decoder.decode(part.value, { stream: true }))
  return list.isOver
}
