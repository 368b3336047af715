/** The name that is asked for, with a number where it is taken: "Notes 2". */
export const freeName = (name: string, takenNames: string[]) => {
  const taken = new Set(takenNames.map((one) => one.toLowerCase()))
  let free = name
  for (let number = 2; taken.has(free.trim().toLowerCase()); number++) free = `${name} ${number}`
  return free
}
