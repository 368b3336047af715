/** Names a key by its Latin sign, since a shortcut is the same key on a Russian or Greek keyboard. */
export const latinKey = ({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>) => {
  const isForeign = key.length === 1 && key > '~'
  return isForeign ? code.replace(/^(Key|Digit)/, '').replace('Comma', ',') : key
}
