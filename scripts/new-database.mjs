// Puts an empty database beside the built server, which a first start unpacks. Making one there takes twice the memory of all later starts.
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { PGlite } from '@electric-sql/pglite'
import { root } from './project.mjs'

const database = await PGlite.create()
const copy = await database.dumpDataDir('gzip')
await database.close()
writeFileSync(join(root, 'dist', 'server', 'new-database.tar.gz'), new Uint8Array(await copy.arrayBuffer()))
