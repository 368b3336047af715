import { basename } from 'node:path'
import { isRecord } from '../../../../shared/isRecord'
import {
  type FileField,
  fileFields,
  isFileBody,
  unnamedFields,
} from '../../connection/inputs/fileFields'
import type { ApiOperation } from '../../connection/operations/apiOperations'
import { sizeLabel } from '../../forModels/sizeLabel'
import { type FileAccess, inputFile } from './inputFile'
import { mediaTypeOf } from './mediaTypes'

type Args = Record<string, unknown>
type FilledArgs = { args: Args; files: { size: number }[] } | { error: string }

/**
 * The arguments with the contents of files in place of their paths. Where no file is to be read, they are what the user
 * sees before the call: then each file is named, and none refused.
 */
export const withFiles = async (
  operation: Pick<ApiOperation, 'body'>,
  args: Args,
  access: FileAccess,
): Promise<FilledArgs> => {
  const files: { size: number }[] = []
  const take = async (path: unknown, as: FileField['as']) => {
    const file = await inputFile(path, access)
    if ('error' in file) return access.read ? file : { content: `‹${file.error}›` }
    const { size } = file
    if (size === undefined) return { content: `‹the file ${file.path}›` }
    files.push({ size })
    const label = `‹the file ${file.path} (${sizeLabel(size)})›`
    return { content: file.bytes ? fileContent(file.path, file.bytes, as) : label }
  }

  if (isFileBody(operation) && args.body !== undefined) {
    const taken = await take(args.body, 'part')
    if ('error' in taken) return { error: `body: ${taken.error}` }
    return { args: { ...args, body: taken.content }, files }
  }
  if (!isRecord(args.body)) return { args, files }
  const body = { ...args.body }
  for (const { name, as, many } of fileFields(operation)) {
    if (!Object.hasOwn(body, name)) continue
    const contents: unknown[] = []
    const paths = many ? [body[name]].flat() : [body[name]]
    for (const [index, path] of paths.entries()) {
      const taken = await take(path, as)
      if ('error' in taken) {
        return { error: `body.${name}${many ? `[${index}]` : ''}: ${taken.error}` }
      }
      contents.push(taken.content)
    }
    body[name] = many ? contents : contents[0]
  }
  const misplaced = access.read ? await findMisplacedFile(operation, body, access) : null
  if (misplaced !== null) return { error: `body.${misplaced}: ${NO_FILE_FIELD}` }
  return { args: { ...args, body }, files }
}

/**
 * The first field with the path of a file that cannot be sent in it. The service would take the path for the text of the
 * field, and say that all is well.
 */
const findMisplacedFile = async (
  operation: Pick<ApiOperation, 'body'>,
  body: Args,
  access: FileAccess,
) => {
  for (const [name, value] of unnamedFields(operation, body)) {
    for (const path of [value].flat()) {
      const file = await inputFile(path, { ...access, read: false })
      if (!('error' in file)) return name
    }
  }
  return null
}
const NO_FILE_FIELD =
  "the API's definition does not name this field, so no file can be sent in it - do this step on screen"

const fileContent = (path: string, bytes: Buffer<ArrayBuffer>, as: FileField['as']) =>
  as === 'part'
    ? new File([bytes], basename(path), { type: mediaTypeOf(path) })
    : bytes.toString('base64')
