/** Two have accounts. "All" is whoever uses the program with a model key of their own, as everybody at the computer can. */
export const PEOPLE = ['ann', 'bob', 'all'] as const
export type Person = (typeof PEOPLE)[number]

/** Stands in all that somebody writes, and in what a model writes for them. */
export const markOf = (person: Person) => `of-${person}`
export const emailOf = (person: Person) => (person === 'all' ? '' : `${person}@velmo.test`)
export const personOf = (email = '') => (email.split('@')[0] || 'all') as Person

/** Whose things are in a text. What belongs to all is no secret. */
export const ownersIn = (what: unknown) => {
  const text = JSON.stringify(what) ?? ''
  return PEOPLE.filter((person) => person !== 'all' && text.includes(markOf(person)))
}
