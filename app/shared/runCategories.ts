/** The jobs a run can be filed under. The service knows the same ids in the same order and refuses others. */
export const CATEGORY_DEFINITIONS = [
  { id: 'email', definition: 'read, search, sort or answer email' },
  { id: 'messaging', definition: 'chat apps (Slack, Teams, WhatsApp, Messages)' },
  { id: 'calendar', definition: 'meetings, events, scheduling, time zones' },
  {
    id: 'files',
    definition:
      'the files and folders themselves: create, move, rename, copy, tag, find, count or delete them',
  },
  {
    id: 'documents',
    definition:
      'what is written inside a document or text file: read, write or edit it, in any app (text files, documents, spreadsheets, slides, notes)',
  },
  {
    id: 'web',
    definition: 'find information or read on the web (doing something on a site is forms)',
  },
  {
    id: 'forms',
    definition:
      'get something done in a website or web app (forms, sign-ins, tickets, account settings)',
  },
  { id: 'shopping', definition: 'buy, order, book, or track a delivery' },
  {
    id: 'system',
    definition: 'the computer itself (settings, updates, storage, backups, installs, windows)',
  },
  { id: 'developer', definition: 'terminal commands, code, developer tools' },
  { id: 'media', definition: 'camera, microphone, photos, screenshots, audio, video' },
  // The planner reads the list in order, so this stays last.
  { id: 'other', definition: 'none of these (for example a quick calculation)' },
] as const

export type RunCategory = (typeof CATEGORY_DEFINITIONS)[number]['id']
export const RUN_CATEGORIES: readonly RunCategory[] = CATEGORY_DEFINITIONS.map(({ id }) => id)
