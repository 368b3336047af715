export * from './answers'
export * from './inputActions'
export * from './modelJson'
export * from './strictJsonSchema'
