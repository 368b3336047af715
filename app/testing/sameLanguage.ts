/** Gives all tests the same language and the same way to write dates, whatever those of the user are. */
export default () => {
  for (const name of Object.keys(process.env)) {
    if (/^(LC_.*|LANGUAGE)$/.test(name)) delete process.env[name]
  }
  process.env.LANG = 'C.UTF-8'
}
