/** Which place each name of a text has. Names are resolved once, when the text is read. */

export interface Variable {
  index: number
  constant: boolean
  /** How many functions lie between the root and the function that owns the variable. */
  depth: number
}

/** The variables of one function, blocks included. */
interface Layout {
  size: number
  depth: number
}

export class Scope {
  private readonly variables = new Map<string, Variable>()

  private constructor(
    private readonly outer: Scope | null,
    readonly layout: Layout,
  ) {}

  static root(): Scope {
    return new Scope(null, { size: 0, depth: 0 })
  }

  block(): Scope {
    return new Scope(this, this.layout)
  }

  functionBody(): Scope {
    return new Scope(this, { size: 0, depth: this.layout.depth + 1 })
  }

  declare(name: string, constant = false): Variable {
    const known = this.variables.get(name)
    if (known) return known
    const variable = { index: this.layout.size++, constant, depth: this.layout.depth }
    this.variables.set(name, variable)
    return variable
  }

  find(name: string): Variable | null {
    return this.variables.get(name) ?? this.outer?.find(name) ?? null
  }
}

/** Names that the text does not declare: keys of the data, or variables that it makes by assigning to them. */
export class FreeNames {
  readonly names: string[] = []
  /** Paths of records from which a print layout inserts something. Reading from one of them never stops it. */
  readonly expected = new Set<string>()

  indexOf(name: string): number {
    const known = this.names.indexOf(name)
    return known >= 0 ? known : this.names.push(name) - 1
  }
}
