/** Mails that link to a document which the server has made. */
import { escapeHtml } from 'core/utils/vyx-template'
import { countTry } from 'server/accounts/attempts'
import { businessOf, isAdmin, type Session } from 'server/accounts/sessions'
import { recordIn, textsIn } from 'server/body'
import type { Db } from 'server/db'
import { withoutAddresses, withoutLinks } from 'server/outbox/without-links'
import { folderIfOpen } from 'server/records/folder'
import { mayOnAll } from 'server/records/rights'
import { Refusal } from 'server/refusal'
import { entryOf, profileKey } from 'server/settings/tree'
import type { System } from 'server/system'

const mostAddresses = 50
const oneDay = 24 * 3600
const addressesPerDay = { tries: 300, seconds: oneDay }
/** So nobody uses up those of the office, which are the people who may print these for everybody. */
const addressesOfPerson = { tries: 100, seconds: oneDay }
const officePapers = ['invoices', 'payslips']

/** Answers in one sentence what became of the mail. */
export async function sendDocument(system: System, session: Session, input: unknown): Promise<string> {
  const { db, files, outbox, settings } = system
  const businessId = businessOf(session)
  const { emailTo, emailCc } = recordIn(input)
  const { emailSubject, emailBody, link, linkOn } = longTextsIn(input)
  const [to, cc] = [addressesIn(emailTo), addressesIn(emailCc)]
  if (!to.length) throw new Refusal(422, 'Choose or enter an address in "To".')
  if (to.length + cc.length > mostAddresses) throw new Refusal(422, `A mail goes to at most ${mostAddresses} addresses.`)
  const [, path = '', key = ''] = /(\/files\/([\w-]+)\/[^/]+)$/.exec(link) ?? []
  const document = await files.linked(key)
  if (document?.businessId !== businessId) throw new Refusal(422, 'This link is not one of your documents.')
  await countAddresses(db, session, to.length + cc.length, await isOfOffice(system, session))

  const profile = entryOf(await settings.treeOf(db, businessId, session.settingsVersion), profileKey(businessId)) ?? {}
  const url = system.config.publicUrl + path
  await outbox.send({
    medium: 'email',
    to,
    cc,
    sender: withoutLinks(String(profile.name || session.env.businessName || '')),
    replyTo: addressesIn(profile.email, () => {})[0],
    subject: withoutAddresses(emailSubject),
    ...linkedText(emailBody, linkOn, url),
  })
  const count = to.length + cc.length
  const addresses = `${count} ${count === 1 ? 'address' : 'addresses'}`
  return outbox.reaches('email')
    ? `Sent to ${addresses}.`
    : `No mail server is set up. The mail to ${addresses} lies in the outbox of the server.`
}

async function isOfOffice(system: System, session: Session): Promise<boolean> {
  if (isAdmin(session)) return true
  const folders = await Promise.all(officePapers.map((id) => folderIfOpen(system, session, id)))
  return folders.some((folder) => folder && mayOnAll(system.doctypes, folder.args, folder.id, 'print'))
}

/** All or none, so that a mail to fewer people still goes out. */
async function countAddresses(db: Db, session: Session, count: number, ofOffice: boolean) {
  const business = businessOf(session)
  await db.transaction(async (transaction) => {
    for (let at = 0; at < count; at++) {
      if (!ofOffice && !(await countTry(transaction, `mail addresses of person ${session.userId}`, addressesOfPerson)))
        throw new Refusal(429, 'You may mail documents to up to 100 addresses a day. Please send this tomorrow, or ask an administrator.')
      if (await countTry(transaction, `mail addresses of ${business}`, addressesPerDay)) continue
      throw new Refusal(429, 'A business mails documents to up to 300 addresses a day. Please send this tomorrow, or to fewer people.')
    }
  })
}

const longTextsIn = (input: unknown) => {
  const { emailBody } = recordIn(input)
  return { ...textsIn(input, 'emailSubject', 'link', 'linkOn'), emailBody: typeof emailBody === 'string' ? emailBody.slice(0, 20_000) : '' }
}

/** The last word `linkOn` becomes the link. Where it was deleted, the address stands at the end. */
function linkedText(body: string, linkOn: string, url: string): { text: string; html: string } {
  const at = linkOn ? body.lastIndexOf(linkOn) : -1
  const [before, word, after] = at < 0 ? [`${body}\n`, url, ''] : [body.slice(0, at), linkOn, body.slice(at + linkOn.length)]
  const markup = (text: string) => escapeHtml(text).replace(/\r?\n/g, '<br>\n')
  return {
    text: at < 0 ? before + url : `${before}${word} (${url})${after}`,
    html: `${markup(before)}<a href="${escapeHtml(url)}">${markup(word)}</a>${markup(after)}`,
  }
}

const refuseAddress = (address: string) => {
  throw new Refusal(422, `"${address}" is no e-mail address.`)
}

function addressesIn(value: unknown, refuse: (address: string) => void = refuseAddress): string[] {
  const texts = [value].flat().flatMap((each) => (typeof each === 'string' ? each.split(/[,;\s]+/) : []))
  const addresses = [...new Set(texts.filter(Boolean))]
  const isAddress = (text: string) => /^[^\s@<>"',;]{1,64}@[^\s@<>"',;]+\.[^\s@<>"',;.]+$/.test(text) && text.length <= 254
  return addresses.filter((address) => isAddress(address) || refuse(address))
}
