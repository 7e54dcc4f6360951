const ending = /\.[a-z0-9]{1,8}$/i

/** The name under which a file is saved: that of its record, with the ending of the file itself. `("Letter", "scan.pdf")` is "Letter.pdf". */
export function savedName(name: string, fileName = ''): string {
  const [own = ''] = ending.exec(fileName) ?? []
  return name.toLowerCase().endsWith(own.toLowerCase()) ? name : name + own
}
