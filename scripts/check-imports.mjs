// Which room may import from which, and what lies above what. Prints each import that breaks the tables, each cycle, and each
// folder that is named where all folders are treated alike.
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'
import ts from 'typescript'
import { root } from './project.mjs'

/** The first room that holds a file is its room. `types` are rooms from which only types may come. */
const rooms = [
  { room: 'core/utils/vyx-utility', uses: [] },
  { room: 'expressions', uses: ['core/utils/vyx-utility'] },
  { room: 'core/utils', uses: ['core/utils', 'expressions'], types: ['core/brxl/records'] },
  { room: 'core/lib', uses: ['core', 'expressions'] },
  { room: 'core/brxl', uses: ['core/brxl', 'core/utils', 'expressions'], types: ['core/lib'] },
  { room: 'app', uses: ['core', 'expressions'] },
  { room: 'server', uses: ['core', 'expressions'] },
]

/** The two places that may look upwards. */
const exceptions = [
  { from: 'core/utils/vyx-utility/brixel-rewrite.ts', to: 'expressions/parse' },
  { from: 'core/utils/vyx-expression', to: 'core/brxl/extensions' },
]

/** Inside of app and server, from below to above: what lies lower never imports values from above. All other rooms there are capabilities. */
const floors = {
  server: [
    'refusal',
    'at-most',
    'body',
    'db',
    'outbox',
    'config',
    'accounts',
    'files',
    'settings',
    'records',
    'instance',
    'notifications',
    'provisioning',
    'txns',
    'folders',
  ],
  app: ['data', 'shell', 'lists', 'forms', 'folders'],
}

/** What stands above all capabilities, and the wiring that everybody may ask. */
const top = { server: ['http', 'system', 'tidying', 'main'], app: ['main'] }
const wiring = ['app/services.ts', 'app/per-app.ts']

/** What a capability offers to the others beside its `index`. */
const doors = ['app/reports/export-sheets.ts', 'app/grid/customizations.ts']

/** Places that look upwards, each for its reason. */
const lookingUp = [
  { from: 'server/txns/functions.ts', to: 'server', why: 'capabilities enter their transaction functions by name' },
  { from: 'server/threads/jobs.ts', to: 'server', why: 'capabilities enter their heavy work by name' },
  { from: 'app/folders/pages/tracking-list.vue', to: 'app', why: 'capabilities enter their layouts of a list by name' },
  { from: 'app/folders/answer-readers.ts', to: 'app', why: 'capabilities enter what shows the answer of their steps' },
  { from: 'server/records/record-store.ts', to: 'server/instance/sequences', why: 'a record takes its numbers while it is stored' },
  { from: 'server/settings/constraints.ts', to: 'server/instance/unique-values', why: 'a new constraint looks at the records that exist' },
  { from: 'server/settings', to: 'server/records', why: 'what settings refuse depends on the stored records' },
  {
    from: 'server/settings/resource-edits.ts',
    to: 'server/txns/lines-of-others',
    why: 'the lists of the profile are joined like those of records',
  },
  { from: 'server/settings/offers.ts', to: 'server/notifications', why: 'who is offered a folder hears of it' },
  {
    from: 'app/shell',
    to: 'app/forms/property-page.vue',
    why: 'pages and dialogs of the shell that are forms load the form when they open',
  },
]

/** What works on the records of any folder. What a single one needs stands in `server/folders`. */
const general = ['server/records', 'server/txns']
/** Here the steps of folders are entered by name. */
const namesFolders = ['server/txns/functions.ts']
/** Where the delivered folders stand by their ids, and the id that is also a type of field. */
const delivered = 'core/brxl/records/folder-fields.ts'
const alsoFieldType = 'media'

const inside = (path, place) => path === place || path.startsWith(`${place}/`) || path.startsWith(`${place}.`)
const files = ['core', 'expressions', 'app', 'server'].flatMap(sourceFiles)
const imports = new Map(files.map((file) => [file, importsOf(file)]))
const folderIds = deliveredFolders()
const faults = [...files.flatMap(forbidden), ...files.flatMap(upwards), ...files.flatMap(namedFolders), ...cycles()]

for (const fault of faults) console.error(fault)
console.log(faults.length ? `${faults.length} faults` : `${files.length} files keep to their rooms`)
process.exit(faults.length ? 1 : 0)

function sourceFiles(folder) {
  const place = join(root, folder)
  if (!existsSync(place)) return []
  return readdirSync(place, { recursive: true })
    .map((name) => join(folder, String(name)).replaceAll('\\', '/'))
    .filter((name) => /\.(ts|vue)$/.test(name) && !/\.(test|bench|d)\.ts$|(^|\/)testing(\/|\.ts$)/.test(name))
}

function importsOf(file) {
  const source = parsed(file)
  const found = []
  const add = (node, literal, typeOnly) => {
    if (!literal || !ts.isStringLiteralLike(literal)) return
    const line = source.getLineAndCharacterOfPosition(node.getStart()).line + 1
    found.push({ line, typeOnly, name: literal.text, target: targetOf(file, literal.text) })
  }
  const visit = (node) => {
    if (ts.isImportDeclaration(node)) add(node, node.moduleSpecifier, onlyTypes(node.importClause))
    else if (ts.isExportDeclaration(node)) add(node, node.moduleSpecifier, node.isTypeOnly)
    else if (ts.isCallExpression(node) && node.expression.kind === ts.SyntaxKind.ImportKeyword) add(node, node.arguments[0], false)
    else if (ts.isImportTypeNode(node)) add(node, node.argument.literal, true)
    ts.forEachChild(node, visit)
  }
  visit(source)
  return found.filter((entry) => entry.target)
}

function parsed(file) {
  const text = readFileSync(join(root, file), 'utf8')
  return ts.createSourceFile(file, file.endsWith('.vue') ? scriptOf(text) : text, ts.ScriptTarget.Latest, true)
}

/** The script blocks of a component; everything else becomes blank lines, so that line numbers stay. */
function scriptOf(text) {
  const kept = [...text.matchAll(/<script[^>]*>([\s\S]*?)<\/script>/g)].map((match) => {
    const start = match.index + match[0].indexOf('>') + 1
    return [start, start + match[1].length]
  })
  return text.replace(/[^\n]/g, (character, position) =>
    kept.some(([start, end]) => position >= start && position < end) ? character : ' ',
  )
}

function onlyTypes(clause) {
  if (!clause) return false
  if (clause.isTypeOnly || clause.phaseModifier === ts.SyntaxKind.TypeKeyword) return true
  const named = clause.namedBindings
  return (
    !clause.name &&
    !!named &&
    ts.isNamedImports(named) &&
    named.elements.length > 0 &&
    named.elements.every((element) => element.isTypeOnly)
  )
}

/** The file that an import names, seen from the project's root; nothing for installed packages. */
function targetOf(file, name) {
  const plain = name.replace(/\?.*$/, '')
  const place = plain.startsWith('.') ? relative(root, resolve(root, dirname(file), plain)).replaceAll('\\', '/') : plain
  if (!/^(core|expressions|app|server|e2e|scripts|bench)\//.test(place)) return null
  const candidates = [place, `${place}.ts`, `${place}.vue`, `${place}/index.ts`]
  return candidates.find((candidate) => existsSync(join(root, candidate)) && statSync(join(root, candidate)).isFile()) ?? place
}

function forbidden(file) {
  const own = rooms.find(({ room }) => inside(file, room))
  const allowed = ({ target, typeOnly }) =>
    inside(target, own.room) ||
    own.uses.some((room) => inside(target, room)) ||
    (typeOnly && (own.types ?? []).some((room) => inside(target, room))) ||
    exceptions.some((exception) => inside(file, exception.from) && inside(target, exception.to))
  return imports
    .get(file)
    .filter((entry) => !allowed(entry))
    .map(({ line, name }) => `${file}:${line} may not import ${name}`)
}

/** Values that come from a higher floor, or from the inside of another capability, whose `index` is its door. */
function upwards(file) {
  const [house, room] = roomOf(file)
  if (!floors[house] || wiring.includes(file)) return []
  return imports
    .get(file)
    .filter(({ target, typeOnly }) => {
      const [otherHouse, other] = roomOf(target)
      if (typeOnly || house !== otherHouse || room === other || wiring.includes(target)) return false
      if (lookingUp.some(({ from, to }) => inside(file, from) && inside(target, to))) return false
      const [own, theirs] = [floorOf(house, room), floorOf(house, other)]
      return theirs > own || (theirs === own && own === floors[house].length && !isDoor(target))
    })
    .map(({ line, name }) => `${file}:${line} looks upwards, or into another room: ${name}`)
}

/** Folders that a general file names: as a text of its own, or in quotes inside of one, such as SQL. */
function namedFolders(file) {
  if (!general.some((room) => inside(file, room)) || namesFolders.includes(file)) return []
  const source = parsed(file)
  const found = []
  const visit = (node) => {
    const text = ts.isLiteralExpression(node) || ts.isTemplateMiddleOrTemplateTail(node) || ts.isTemplateHead(node) ? node.text : ''
    const name = folderIds.find((id) => text === id || text.includes(`'${id}'`) || text.includes(`"${id}"`))
    const line = source.getLineAndCharacterOfPosition(node.getStart()).line + 1
    if (name) found.push(`${file}:${line} names the folder "${name}", whose own work stands in server/folders`)
    ts.forEachChild(node, visit)
  }
  visit(source)
  return found
}

function deliveredFolders() {
  const [{ type }] = parsed(delivered).statements.filter(({ name }) => name?.text === 'FolderFields')
  return type.members.map(({ name }) => name.text).filter((id) => id !== alsoFieldType)
}

/** The house and the room in it: "server" and "records" of "server/records/list.ts", "refusal" of "server/refusal.ts". */
function roomOf(file) {
  const [house, room = ''] = file.split('/')
  return [house, room.replace(/\.\w+$/, '')]
}

function floorOf(house, room) {
  const all = floors[house]
  if (top[house].includes(room)) return all.length + 1
  return all.includes(room) ? all.indexOf(room) : all.length
}

function isDoor(file) {
  return file.endsWith('/index.ts') || doors.includes(file)
}

function cycles() {
  const done = new Set()
  const path = []
  const found = []
  const walk = (file) => {
    const at = path.indexOf(file)
    if (at >= 0) found.push(`These files import each other: ${[...path.slice(at), file].join(' -> ')}`)
    if (at >= 0 || done.has(file)) return
    path.push(file)
    for (const { target, typeOnly } of imports.get(file) ?? []) if (!typeOnly) walk(target)
    path.pop()
    done.add(file)
  }
  files.forEach(walk)
  return found
}
