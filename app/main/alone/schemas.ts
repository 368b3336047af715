// What models are asked to answer, and how their answers are read.
export { buildActionToolDefs, InputActionSchema } from '../input/inputActionSchema'
export { extractJsonObject, stripNulls } from '../modelAccess/answers/modelJson'
export { asNullable, toStrictJsonSchema } from '../modelAccess/answers/strictJsonSchema'
export * from '../planner/schemas'
