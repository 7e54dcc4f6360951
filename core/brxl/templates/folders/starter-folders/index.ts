/** The folders with which a new business starts, in the order in which it receives them. */
import { blank } from './blank'
import { businessdocs } from './businessdocs'
import { leaves } from './leaves'
import { media } from './media'
import { notifications } from './notifications'
import { pendingtxns } from './pendingtxns'
import { printTemplate } from './printtemplate'
import type { StarterFolder } from './starter-folder'
import { uploadData } from './uploaddata'

const catalogue = [blank, businessdocs, pendingtxns, notifications, media, printTemplate, leaves, uploadData]

export function starterFolders(): StarterFolder[] {
  return catalogue.map((make) => make())
}
