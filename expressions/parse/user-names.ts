/** Short names for what is known of the person who is signed in. */
const userNames = new Map([
  ['envGroups', 'env.employee.groups'],
  ['envAddressbookId', 'env.employee.id'],
])

/** The steps of a path that begins with such a name, written out. */
export function withUserNamed<Step>(path: Step[]): (Step | string)[] {
  const full = userNames.get(String(path[0]))
  return full ? [...full.split('.'), ...path.slice(1)] : path
}

/** Whether a path leads to who is asking, and not into the record. */
export function isOfUser(path: string): boolean {
  const [first] = /^\w*/.exec(path)!
  return first === 'env' || userNames.has(first)
}
