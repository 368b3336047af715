import type { LessonNote } from './lessonNote'
import type { AboutSlot } from './userFact'

/** What a run noted about the user, or learned from its failure. Nothing of it is remembered until the user says so. */
export type PendingFacts = {
  /** The account that the facts are about, whoever is signed in when they are kept. */
  owner: string
  /** The newest comes last. */
  items: PendingFact[]
  /** How many facts there have been. Their ids are counted so. */
  seq: number
  resolved: { keptCount: number; discardedCount: number; at: number } | null
}

export type PendingFact = {
  /** "pf_" and its number. */
  id: string
  text: string
  about: AboutSlot | null
  at: number
  /** What later runs with a similar goal would be told, which the text says in words. */
  lesson?: LessonNote
}
