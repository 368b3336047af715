import { randomBytes } from 'node:crypto'

/** Such as "conv_" and 16 hex digits. */
export const newRecordId = (prefix: string) => `${prefix}_${randomBytes(8).toString('hex')}`
