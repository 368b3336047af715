/** The key by its Latin sign, whatever letter a Russian or Greek keyboard writes with it: shortcuts are keys. */
export const latinKey = ({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>) => {
  const isForeign = key.length === 1 && key > '~'
  return isForeign ? code.replace(/^(Key|Digit)/, '').replace('Comma', ',') : key
}
