/** Frozen to the bottom. What is frozen already was frozen here, so that one changed entry of a tree costs one entry. */
export function frozen<Value>(value: Value): Value {
  if (typeof value !== 'object' || value === null || Object.isFrozen(value)) return value
  Object.freeze(value)
  Object.values(value).forEach(frozen)
  return value
}
