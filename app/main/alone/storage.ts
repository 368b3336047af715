// The user's chats, and how files are read and saved.
export { readJson, writeJsonAtomic } from '../state/files/jsonFiles'
export { isPristine } from '../state/storage/conversationRules'
export { createStorage } from '../state/storage/storage'
