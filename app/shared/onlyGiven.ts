/** Leaves out the fields that are there but undefined. */
export const onlyGiven = <Fields extends object>(fields: Fields) => {
  const given = { ...fields }
  for (const name in given) if (given[name] === undefined) delete given[name]
  return given
}
