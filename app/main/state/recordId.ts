import { randomBytes } from 'node:crypto'

/** A new id, such as "conv_" and 16 hexadecimal digits. */
export const newRecordId = (prefix: string) => `${prefix}_${randomBytes(8).toString('hex')}`
