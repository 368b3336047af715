import koffi from 'koffi'

// Linux shares its processors among sessions, not processes. In that of the terminal, all tests together would get as
// much as one browser, and wait for minutes beside other work.
if (process.platform === 'linux') koffi.load('libc.so.6').func('int setsid()')()
// Ctrl+C no longer reaches them there, but whoever has started them ends with it.
process.once('disconnect', () => process.exit())
