import { unreadableNames } from 'core/brxl/components/resources/stored-definitions'
import { folderFinder } from 'core/brxl/templates/folders/folder-lists'
import type { DoctypeArgs, VyxDoctypes } from '../types'

/** Menus take a folder whose id begins like this for the real one, and nobody could add a record to it. */
const takenBeginnings = ['payslips', 'attendancesheets']

/** A sentence for the user when no new folder can have this id, or null. */
export function folderIdProblem(doctypes: VyxDoctypes, args: DoctypeArgs) {
  const isTaken = (id: string) =>
    [true, false].some((isSignup) => folderFinder(args, isSignup)(id)) || Object.keys(doctypes.getDoctype(args)(id).queries).length > 0

  return (id: string): string | null => {
    if (!id) return 'The name is missing.'
    if (!/^[A-Za-z]\w*$/.test(id)) return `"${id}" cannot be a name. Begin with a letter, then use letters, digits and "_".`
    if (id.includes('__')) return `"${id}" cannot be a name. Two "_" in a row mark the folders of other businesses.`
    if (unreadableNames.has(id)) return `"${id}" has a meaning of its own in rules. Choose another name.`
    if (isTaken(id)) return `There is already a folder "${id}". Choose another name.`
    const beginning = takenBeginnings.find((each) => id.startsWith(each))
    return beginning ? `A name cannot begin with "${beginning}". Choose another name.` : null
  }
}
