export type ClassesByValue = Readonly<Record<string, string>>

/** Classes by property, then by value. They are Maps because a CSS value can be "constructor". */
type ClassTable = ReadonlyMap<string, ReadonlyMap<string, string>>

export function createClassTable(rows: Readonly<Record<string, ClassesByValue>>): ClassTable {
  return new Map(
    Object.entries(rows).map(([property, classes]) => [property, new Map(Object.entries(classes))]),
  )
}

/** A class for each comma-separated value: "justify" and "flex-start" make "justify-start". */
export function classesFor(prefix: string, values: string): ClassesByValue {
  return Object.fromEntries(
    values.split(/,\s+/).map((value) => {
      const suffix = value.replace(/^(flex|space)-|-box$|(?<=\d)px$/g, '').replaceAll(' ', '-')
      return [value, prefix ? `${prefix}-${suffix}` : suffix]
    }),
  )
}
