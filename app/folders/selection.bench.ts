import { folderRef } from 'app/data/folder-ref'
import { folderService } from 'app/data/folder-service'
import { startApp } from 'app/testing/start-app'
import { bench, describe } from 'vitest'
import { selectionMenu } from './folder-menu'
import { createSelection } from './selection'

const { services } = await startApp()
const folder = folderService(services, folderRef('leaves'))
const leaves = Array.from({ length: 500 }, (_, id) => ({ id: id + 1, attributes: { customFields: { leaveStatus: { id: 'created' } } } }))

describe('the menu for 500 selected records', () => {
  bench('built up tap by tap', () => {
    const selection = createSelection(folder)
    for (const leave of leaves) {
      selection.toggleRow(leave)
      selectionMenu(folder, selection.permittedTxns)
    }
  })
  bench('one rights question per record', () => {
    for (const leave of leaves) folder.permittedTxns(leave)
  })
})
