/** Copies plain data, also from reactive objects, which `structuredClone` can't copy. Editors work on such a copy. */
export const deepCopy = <Value>(value: Value): Value => JSON.parse(JSON.stringify(value)) as Value
