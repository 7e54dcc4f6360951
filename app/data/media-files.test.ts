import { createServices } from 'app/services'
import { answering } from 'app/testing/answering'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { expect, it } from 'vitest'
import { RequestError } from './http'
import { filesAt, pendingFile, uploadMedia } from './media-files'

/** A server that numbers what comes, and refuses files named "large". */
function startServer() {
  const names: string[] = []
  const upload = (form: FormData) => {
    const { name } = form.get('file') as File
    names.push(name)
    if (name === 'large') throw new RequestError('Too large.', 413)
    return { [name]: names.length }
  }
  return { names, services: createServices({ http: answering({ '/media/upload': upload }) }) }
}

const file = (name: string) => pendingFile(new File([name], name))

it('uploads the files of a record and its lines in their order, and each keeps its own number', async () => {
  const { names, services } = startServer()
  const papers = [7, file('image.jpg'), file('image.jpg')]
  const record = { name: 'x', attributes: { customFields: { papers, lines: [{ scan: [file('a')] }], when: new Date(0) } } }
  expect(await uploadMedia(services, record)).toEqual({
    name: 'x',
    attributes: { customFields: { papers: [7, 1, 2], lines: [{ scan: [3] }], when: new Date(0) } },
  })
  expect(names).toEqual(['image.jpg', 'image.jpg', 'a'])
  expect(valuesOf(record).papers).toBe(papers)
  const plain = { papers: [7] }
  expect(await uploadMedia(services, plain)).toBe(plain)
})

it('stops at a file that is refused, and sends only the rest the next time', async () => {
  const { names, services } = startServer()
  const [first, large, last] = [file('first'), file('large'), file('last')]
  await expect(uploadMedia(services, { papers: [first, large, last] })).rejects.toThrow('Too large.')
  expect(names).toEqual(['first', 'large'])
  expect(await uploadMedia(services, { papers: [first, last] })).toEqual({ papers: [1, 3] })
  expect(services.progress.shown).toBe(false)
})

it('finds the names of files, for a line also after lines before it have gone', () => {
  const scan = { id: 5, name: 'scan.pdf', type: 'application/pdf' }
  const record = { attributes: { preview: { papers: [scan], lines: [{ scan: [] }, { scan: [scan] }] } } }
  expect(filesAt(record, 'papers', [5, 6])).toEqual([scan, { id: 6 }])
  expect(filesAt(record, 'lines[0].scan', ['5'])).toEqual([scan])
})
