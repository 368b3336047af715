import { createHash, randomUUID } from 'node:crypto'
import type { SecretBox } from './credentialFile'

export type Seals = ReturnType<typeof createSeals>

/**
 * Marks what the user has allowed for good. Anybody can write into the program's files: a page may have the agent do it
 * with a text editor. But only the program can make a seal, and each fits one content.
 */
export const createSeals = (secretBox: SecretBox) => {
  /** The contents of the seals that this process has made or opened: the keyring may be slow, or ask the user. */
  const opened = new Map<string, string>()

  /** Where the system refuses to encrypt, the seal fits only until the program ends. */
  const seal = (content: unknown) => {
    const text = sealText(content)
    const made = encrypt(text)
    opened.set(made, text)
    return made
  }
  const encrypt = (text: string) => {
    try {
      return secretBox.encrypt(text)
    } catch {
      return randomUUID()
    }
  }
  const open = (made: string) => {
    const text = opened.get(made) ?? secretBox.decrypt(made)
    opened.set(made, text)
    return text
  }
  return {
    /** Answers what makes a seal, once the user has unlocked their keyring or has left it locked. */
    startSealing: async () => {
      await secretBox.unlock?.().catch(() => {})
      return seal
    },
    /** Whether seals outlast the program. */
    areLasting: () => secretBox.isAvailable?.() ?? true,
    fits: (made: string | undefined, content: unknown) => {
      try {
        return made !== undefined && open(made) === sealText(content)
      } catch {
        return false
      }
    },
  }
}

/** No value that is encrypted for the user begins like this: those are objects. */
const sealText = (content: unknown) =>
  `seal ${createHash('sha256').update(JSON.stringify(content)).digest('hex')}`
