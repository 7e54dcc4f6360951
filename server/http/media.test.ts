import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PassThrough } from 'node:stream'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { pdfOf } from 'server/documents'
import { configure, joinAs } from 'server/records/testing'
import { Refusal } from 'server/refusal'
import { createSystem } from 'server/system'
import { jobs } from 'server/threads/jobs'
import { tidy } from 'server/tidying'
import sharp from 'sharp'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { openTestServer, type TestClient, type TestServer } from './testing'

const media = (label: string) => ({ type: 'media', label, allowMultiple: true })
const rule = (id: string, permissions = 'true') => ({ id, system: true, permissions })

describe('uploaded files', () => {
  let test: TestServer
  let address: string
  let boss: Awaited<ReturnType<TestServer['signUp']>>
  let clerk: Awaited<ReturnType<typeof joinAs>>
  let guard: Awaited<ReturnType<typeof joinAs>>
  let stranger: TestClient

  beforeAll(async () => {
    test = await openTestServer()
    address = await test.server.listen({ port: 0, host: '127.0.0.1' })
    boss = await test.signUp('owner')
    stranger = await test.signUp('stranger')
    await configure(test, boss.businessId, {
      folders: {
        papers: {
          customField: {
            scans: media('Scans'),
            pages: { type: 'recordset', label: 'Pages', recordDef: [{ ...media('Picture'), id: 'picture' }] },
          },
          txn: {
            create: rule('create'),
            edit: rule('edit'),
            list: rule('list', 'env.employee.groups contains "admin"'),
            view: rule('view', 'env.employee.groups contains "admin" or createdBy[0].id == env.employee.id'),
            delete: rule('delete'),
          },
        },
      },
    })
    clerk = await joinAs(test, boss.businessId, 'clerk', ['admin', 'team'])
    guard = await joinAs(test, boss.businessId, 'guard', ['guards'])
  })
  afterAll(() => test?.close())

  /** The whole answer: the server cannot stop while one is left half read. */
  async function ask({ session }: TestClient, path: string, body?: FormData) {
    const headers = session ? { 'x-odbsessid': session } : undefined
    const answer = await fetch(address + path, { method: body ? 'POST' : 'GET', body, headers })
    return new Response(await answer.arrayBuffer(), answer)
  }

  async function upload(client: TestClient, content: string | Uint8Array, name: string, type = '', fields: Record<string, string> = {}) {
    const form = new FormData()
    form.append('file', new Blob([Buffer.from(content)], { type }), name)
    for (const [key, value] of Object.entries(fields)) form.append(key, value)
    const answer = await ask(client, '/media/upload', form)
    const body = (await answer.json()) as Record<string, number> & { message?: string }
    return { status: answer.status, message: body.message, id: body[name] }
  }

  const keep = async (client: TestClient, customFields: object, id?: number) => {
    const { status, body } = await client.post('/txn/apply', {
      doctypeId: 'papers',
      txnId: id ? 'edit' : 'create',
      id,
      userInput: { attributes: { customFields } },
    })
    return { status, message: body.message as string | undefined, record: status === 200 ? body[0] : undefined }
  }

  const mayOpen = async (id: number, clients: TestClient[]) =>
    Promise.all(clients.map(async (each) => (await ask(each, `/media/${id}`)).status))

  it('each has a number and its own content, also under the same name', async () => {
    const first = await upload(guard, 'one', 'रसीद.pdf', 'text/plain', { params: 'no json', inputName: 'Receipt' })
    const second = await upload(guard, 'two', 'रसीद.pdf', 'text/plain', { params: '{"location":{"latitude":1,"longitude":2}}' })
    const contents = [first, second].map(async ({ id }) => (await ask(guard, `/media/${id}`)).text())
    expect(await Promise.all(contents)).toEqual(['one', 'two'])
    expect(await test.system.db.rows('select name, location from applications.files where media_id = $1', [second.id])).toEqual([
      { name: 'रसीद.pdf', location: { latitude: 1, longitude: 2 } },
    ])
  })

  it('keep the quotes in their names, which browsers write in another way', async () => {
    const { id } = await upload(guard, 'x', 'Ravi "Lala" 50%.txt')
    expect((await ask(guard, `/media/${id}`)).headers.get('content-disposition')).toContain("''Ravi%20%22Lala%22%2050%25.txt")
  })

  it('refuses what is no file, and one that is too large', async () => {
    expect(await upload(guard, '', 'empty.txt')).toMatchObject({ status: 422, message: 'Choose a file.' })
    expect((await ask(guard, '/media/upload', new FormData())).status).toBe(422)
    const large = await upload(guard, new Uint8Array(51 * 1024 * 1024), 'film.mp4')
    expect(large).toMatchObject({ status: 413, message: '"film.mp4" is too large. A file may have up to 50 MB.' })
    expect(await test.system.db.rows(`select id from applications.files where name = 'film.mp4'`)).toEqual([])
    expect((await upload(test.client(), 'x', 'x.txt')).status).toBe(401)
  })

  it('open for whoever uploaded them and whoever reads their record, and do not exist for others', async () => {
    const [scan, picture] = [await upload(guard, 'bank', 'bank.txt'), await upload(guard, 'page', 'page.txt')]
    const { record } = await keep(guard, { scans: [scan.id], pages: [{ picture: [picture.id] }] })
    const everybody = [guard, boss, clerk, stranger, test.client()]
    for (const { id } of [scan, picture]) expect(await mayOpen(id, everybody)).toEqual([200, 200, 200, 404, 401])

    const other = await upload(clerk, 'bank', 'bank.txt')
    await keep(clerk, { scans: [other.id] })
    expect(await mayOpen(other.id, everybody)).toEqual([404, 200, 200, 404, 401])
    expect((await ask(guard, `/media/thumbnail/${other.id}`)).status).toBe(404)
    expect((await ask(guard, `/media/thumb_${other.id}.png`)).status).toBe(404)
    const refused = { status: 422, message: 'This file does not exist.' }
    expect(await keep(guard, { scans: [other.id] })).toMatchObject(refused)
    expect(await keep(guard, { pages: [{ picture: [other.id] }] })).toMatchObject(refused)
    expect(await keep(guard, { scans: [987654] })).toMatchObject(refused)
    // A list is sent whole, with what colleagues have put into it.
    await keep(clerk, { scans: [scan.id, other.id] }, record.id)
    expect(await keep(guard, { scans: [other.id, scan.id] }, record.id)).toMatchObject({ status: 200 })
    expect(await mayOpen(other.id, [guard])).toEqual([200])
  })

  it('pass into no other record or field when somebody changes records that he may not view', async () => {
    const [scans, photo] = [media('Scans'), media('Photo')]
    const view = rule('view', 'createdBy[0].id == env.employee.id')
    const txn = { create: rule('create'), edit: rule('edit'), list: rule('list'), view }
    const rowTemplate = '<%= row.attributes.customFields.photo %>'
    await configure(test, boss.businessId, { folders: { applicants: { customField: { scans, photo }, txn, rowTemplate } } })
    const { id } = await upload(boss, 'bank', 'bank.txt')
    const [theirs] = await boss.apply('applicants', 'create', null, { scans: [id] })
    const [own] = await guard.apply('applicants', 'create')
    const refused = '422 This file does not exist.'
    expect(await guard.apply('applicants', 'edit', [theirs.id, own.id], { scans: [id] })).toBe(refused)
    expect(await guard.apply('applicants', 'edit', theirs.id, { photo: [id] })).toBe(refused)
    expect(await guard.apply('applicants', 'edit', theirs.id, { scans: [id] })).toMatchObject([{ id: theirs.id }])
    expect(await mayOpen(id, [guard])).toEqual([404])
  })

  it('stand with their names beside the record', async () => {
    const [scan, picture] = [await upload(boss, 'a', 'a.txt', 'text/plain'), await upload(boss, 'b', 'b.txt', 'text/plain')]
    const { record } = await keep(boss, { scans: [scan.id], pages: [{ picture: [picture.id] }] })
    const { body } = await boss.post('/txn/list', { filters: { doctypeId: 'papers', id: record.id } })
    for (const each of [record, body.result[0]]) {
      expect(valuesOf(each).scans).toEqual([scan.id])
      expect(valuesOf(each.attributes.preview)).toEqual({
        scans: [{ id: scan.id, name: 'a.txt', type: 'text/plain' }],
        pages: [{ picture: [{ id: picture.id, name: 'b.txt', type: 'text/plain' }] }],
      })
    }
  })

  it('run nothing, whatever they are called', async () => {
    const picture = await sharp({ create: { width: 4, height: 4, channels: 3, background: 'red' } })
      .png()
      .toBuffer()
    const cases: [content: string | Uint8Array, name: string, type: string, shown: string][] = [
      ['<script>alert(1)</script>', 'page.html', 'text/html', 'attachment application/octet-stream'],
      [
        '<svg xmlns="http://www.w3.org/2000/svg" onload="alert(1)"/>',
        'drawing.svg',
        'image/svg+xml',
        'attachment application/octet-stream',
      ],
      ['alert(1)', 'photo.jpg', 'image/jpeg', 'attachment application/octet-stream'],
      [picture, 'photo.txt', 'text/plain', 'inline image/png'],
    ]
    for (const [content, name, type, shown] of cases) {
      const { headers } = await ask(boss, `/media/${(await upload(boss, content, name, type)).id}`)
      expect(`${headers.get('content-disposition')?.split(';')[0]} ${headers.get('content-type')}`).toBe(shown)
      expect([headers.get('x-content-type-options'), headers.get('content-security-policy')]).toEqual([
        'nosniff',
        expect.stringContaining('sandbox'),
      ])
      // Whoever signs in next on the same phone asks anew.
      expect([headers.get('cache-control'), headers.get('vary')]).toEqual(['private, max-age=3600', expect.stringContaining('x-odbsessid')])
    }
  })

  it('leave room for passwords while their small pictures are made', async () => {
    const photo = await sharp({ create: { width: 900, height: 900, channels: 3, background: 'red' } })
      .jpeg()
      .toBuffer()
    const ids = await Promise.all(Array.from({ length: 8 }, async () => (await upload(boss, photo, 'photo.jpg')).id))
    let most = 0
    const count = () => {
      const { queue, process } = sharp.counters()
      most = Math.max(most, queue + process)
    }
    sharp.queue.on('change', count)
    await Promise.all(ids.map((id) => ask(boss, `/media/thumbnail/${id}`)))
    sharp.queue.off('change', count)
    expect([1, 2]).toContain(most)
  })

  it('are given up once when their first page takes too long', async () => {
    const draw = vi.spyOn(jobs, 'pdfPicture').mockRejectedValue(new Refusal(422, 'This is too much.'))
    const { id } = await upload(boss, '%PDF-1.4 endless', 'endless.pdf')
    const types = []
    for (let time = 0; time < 2; time++) types.push((await ask(boss, `/media/thumbnail/${id}`)).headers.get('content-type'))
    expect([types, draw.mock.calls.length]).toEqual([Array(2).fill('image/svg+xml'), 1])
    draw.mockRestore()
  })

  it('have a small picture: photos upright, documents their first page, others a card', async () => {
    const lying = await sharp({ create: { width: 1200, height: 600, channels: 3, background: 'red' } })
      .withMetadata({ orientation: 6 })
      .jpeg()
      .toBuffer()
    const thumbnail = async (content: string | Uint8Array, name: string) => {
      const { id } = await upload(boss, content, name)
      const answers = await Promise.all([`/media/thumbnail/${id}`, `/media/thumb_${id}.png`].map((path) => ask(boss, path)))
      const [first, second] = await Promise.all(answers.map(async (answer) => Buffer.from(await answer.arrayBuffer())))
      expect(first.equals(second)).toBe(true)
      return sharp(first).metadata()
    }
    expect(await thumbnail(lying, 'photo.jpg')).toMatchObject({ width: 240, height: 480 })
    expect((await thumbnail(lying, 'photo.jpg')).exif).toBeUndefined()
    expect(await thumbnail(await pdfOf('<h1>Invoice</h1>', { asker: { businessId: 1, userId: 1 } }), 'invoice.pdf')).toMatchObject({
      format: 'webp',
      width: 1000,
    })
    expect(await thumbnail('%PDF-1.4 broken', 'broken.pdf')).toMatchObject({ format: 'svg' })
    expect(await thumbnail('text', 'notes.docx')).toMatchObject({ format: 'svg' })
    const vast = sharp({ create: { width: 7200, height: 7200, channels: 3, background: 'white' } }).png({ progressive: true })
    expect(await thumbnail(await vast.toBuffer(), 'vast.png')).toMatchObject({ format: 'svg' })
  })

  it('the folder Media takes them in, and gives them back', async () => {
    const apply = (txnId: string, request: object) => clerk.post('/txn/apply', { doctypeId: 'media', txnId, ...request })
    const attached = (id?: number, name?: string) => ({
      userInput: { name, attributes: { customFields: { mediaFileAttached: id && [id] } } },
    })
    const logo = await upload(
      clerk,
      await sharp({ create: { width: 9, height: 9, channels: 3, background: 'red' } })
        .png()
        .toBuffer(),
      'logo.png',
    )
    const scan = await upload(clerk, 'x', 'scan.txt', 'text/plain')
    expect(await apply('create', attached())).toMatchObject({ status: 422, body: { message: 'Choose a file to upload.' } })
    expect((await apply('create', attached(logo.id))).body).toMatchObject([{ id: logo.id, name: 'logo.png', type: 'image/png' }])
    expect((await apply('create', attached(scan.id, 'Letter'))).body).toMatchObject([{ id: scan.id, name: 'Letter' }])
    expect((await apply('create', attached(scan.id))).status).toBe(422)

    const { body } = await boss.post('/txn/list', { filters: { doctypeId: 'media' } })
    expect(body.result).toEqual(
      expect.arrayContaining([
        expect.objectContaining({ id: logo.id, type: 'image/png' }),
        expect.objectContaining({ id: scan.id, name: 'Letter', attributes: expect.objectContaining({ originalname: 'scan.txt' }) }),
      ]),
    )
    expect(body.rowCount).toBe(2)
    expect((await ask(boss, `/media/${scan.id}`)).headers.get('content-disposition')).toBe("attachment; filename*=UTF-8''Letter.txt")
    expect(await mayOpen(logo.id, [boss, stranger])).toEqual([200, 404])
    expect((await apply('delete', { id: [logo.id, scan.id] })).body).toMatchObject([{ id: logo.id }, { id: scan.id }])
    expect(await mayOpen(scan.id, [boss])).toEqual([404])
  })

  it('that an applicant names are found in Media by those alone who see applicants, and by whoever brought them', async () => {
    const planner = await joinAs(test, boss.businessId, 'planner', ['team'])
    const take = async (client: TestClient, name: string) => {
      const { id } = await upload(client, 'x', name)
      await client.apply('media', 'create', null, { mediaFileAttached: [id] })
      return id as number
    }
    const [letterhead, proof, own] = [await take(boss, 'letterhead'), await take(boss, 'proof'), await take(planner, 'own')]
    const [{ id: applicant }] = await boss.apply('recruitment', 'create', null, { applicantName: 'Ravi', identityProof: [proof] })
    await boss.apply('recruitment', 'edit', applicant, { documentsAttached: [own] })
    const found = async (client: TestClient) => (await client.list('media')).map(({ id }: { id: number }) => id).sort()
    expect([await found(boss), await found(planner)]).toEqual([
      [letterhead, proof, own],
      [letterhead, own],
    ])
    expect([await mayOpen(proof, [boss, planner]), await mayOpen(letterhead, [planner])]).toEqual([[200, 404], [200]])
    for (const step of ['view', 'delete']) expect(await planner.apply('media', step, proof)).toBe('422 This record does not exist.')
    const newer = await take(boss, 'newer proof')
    await boss.apply('recruitment', 'edit', applicant, { identityProof: [newer] })
    expect([await found(planner), await mayOpen(proof, [planner])]).toEqual([[letterhead, own], [404]])
    await boss.apply('recruitment', 'delete', applicant)
    expect([await found(planner), await mayOpen(newer, [planner])]).toEqual([[letterhead, own], [404]])
    for (const id of [letterhead, own]) await planner.apply('media', 'delete', id)
    for (const id of [proof, newer]) await boss.apply('media', 'delete', id)
  })

  it('are a logo only when they can be printed', async () => {
    const saveWith = async (content: string | Uint8Array, name: string) => {
      const { id } = await upload(boss, content, name)
      const edits = { [`resources.profile.${boss.businessId}.profile`]: { logo: [id] } }
      return (await boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })).body.message
    }
    const picture = await sharp({ create: { width: 4, height: 4, channels: 3, background: 'red' } })
      .png()
      .toBuffer()
    const reason = (name: string) => `"${name}" cannot be printed as the logo. Choose a picture of the type JPEG, PNG, WebP or GIF.`
    expect(await saveWith('0000ftypheic', 'photo.heic')).toBe(reason('photo.heic'))
    expect(await saveWith('%PDF-1.4', 'letterhead.pdf')).toBe(reason('letterhead.pdf'))
    expect(await saveWith(picture, 'logo.png')).toBeUndefined()
  })

  it('go after a week unless a record or the profile names them', async () => {
    const { db } = test.system
    const names = ['unused', 'removed', 'kept', 'logo']
    const [unused, removed, kept, logo] = await Promise.all(names.map(async (name) => (await upload(boss, name, name)).id))
    const { record } = await keep(boss, { scans: [removed, kept] })
    await keep(boss, { scans: [kept] }, record.id)
    await db.rows(
      `update applications.settings set value = (value::jsonb || jsonb_build_object('logo', jsonb_build_array($2::bigint)))::json
       where owner_business_id = $1 and setting_type = 'profile'`,
      [boss.businessId, logo],
    )
    await db.rows('update directory.businesses set settings_version = settings_version + 1 where id = $1', [boss.businessId])
    expect(await mayOpen(logo, [guard, stranger])).toEqual([200, 404])
    expect((await ask(guard, `/media/logo/${boss.businessId}`)).status).toBe(200)
    expect((await ask(stranger, `/media/logo/${boss.businessId}`)).status).toBe(404)

    const afterDays = async (days: number) => {
      await db.rows('update applications.files set check_at = check_at - make_interval(days => $1)', [days])
      await db.rows('delete from applications.tidying')
      await tidy(test.system)
      return mayOpen(unused, [boss]).then(async ([first]) => [
        first,
        ...(await Promise.all([removed, kept, logo].map((id) => mayOpen(id, [boss])))).flat(),
      ])
    }
    expect(await afterDays(6)).toEqual([200, 200, 200, 200])
    expect(await afterDays(2)).toEqual([404, 404, 200, 200])
    expect(await afterDays(30)).toEqual([404, 404, 200, 200])
  })

  it('that no record names yet take up to 500 MB of each person', async () => {
    const worker = await joinAs(test, boss.businessId, 'worker', ['guards'])
    const { id } = await upload(worker, 'film', 'film.txt')
    await test.system.db.rows('update applications.files set size = 500 * 1024 * 1024 where media_id = $1', [id])
    const message = 'You have uploaded 500 MB that no record has yet. Please save these records first, then upload more.'
    expect(await upload(worker, 'more', 'more.txt')).toEqual({ status: 422, message })
    expect((await upload(guard, 'of a colleague', 'more.txt')).status).toBe(200)
    const { record } = await keep(worker, { scans: [id] })
    expect((await upload(worker, 'more', 'more.txt')).status).toBe(200)
    await keep(boss, { scans: [] }, record.id)
    expect((await upload(worker, 'more', 'more.txt')).status).toBe(200)
  })

  it('go like all others when their server dies before they have arrived', async () => {
    const { db, files, config } = test.system
    const arriving = new PassThrough()
    arriving.write('half')
    const kept = files.keep(arriving, { businessId: 1, name: 'half.txt', type: 'text/plain' })
    const row = () => db.rows<{ id: string }>(`select id from applications.files where name = 'half.txt'`)
    await expect.poll(row).toHaveLength(1)
    const [{ id }] = await row()
    const path = join(config.dataDir, 'files', id.slice(0, 2), id)
    await expect.poll(() => existsSync(path)).toBe(true)
    await db.rows(`update applications.files set check_at = now() - interval '1 minute' where id = $1`, [id])
    await db.rows('delete from applications.tidying')
    await tidy(test.system)
    expect([await row(), existsSync(path)]).toEqual([[], false])
    arriving.destroy(new Error('The server has died.'))
    await expect(kept).rejects.toThrow()
  })
})

describe('links to files', () => {
  it('open without signing in until they end, on every server of the folder and database', async () => {
    const folder = mkdtempSync(join(tmpdir(), 'files-'))
    const test = await openTestServer({ DATA_DIR: folder })
    const { db, files, config } = test.system
    const other = createSystem(config, db)
    const file = await files.keep(Buffer.from('a,b'), { businessId: 1, name: 'Pay "August"/राव.csv', type: 'text/csv' })
    const [short, long] = [await files.link(file, { minutes: 30 }), await other.files.link(file, { days: 7 })]
    const open = async (url: string) => (await test.server.inject({ url })).statusCode

    const { body, headers } = await test.server.inject({ url: short })
    expect([body, headers['content-disposition']]).toEqual(['a,b', expect.stringMatching(/^attachment; filename\*=UTF-8''Pay%20/)])
    expect(await open(short.replace('/files/', '/files/A'))).toBe(404)
    expect(
      (await db.rows<{ text: string }>('select l::text as text from applications.file_links as l')).some(({ text }) =>
        text.includes(short.split('/')[2]),
      ),
    ).toBe(false)

    const later = async (hours: number) => {
      await db.rows('update applications.file_links set ends_at = ends_at - make_interval(hours => $1)', [hours])
      await db.rows('update applications.files set check_at = check_at - make_interval(hours => $1)', [hours])
      await db.rows('delete from applications.tidying')
      await tidy(other)
      return [await open(short), await open(long)]
    }
    expect(await later(1)).toEqual([404, 200])
    expect(await later(7 * 24)).toEqual([404, 404])
    expect(await files.read(file.id)).toBeUndefined()
    await test?.close()
    rmSync(folder, { recursive: true })
  })
})
