import { ABOUT_SLOTS } from '../../shared/records/userFact'

/** What a planner may add when it makes a sentence of the user's words. None of it says who, what or where. */
const ADDED = new Set([
  ...`a an and are as at be been by do does for from go goes has have her his i in is it its me my of
    on or that the their them they this to use used user uses using was want wants like likes prefer
    prefers who with m ve ll d phone e mail mails emails st nd rd th name named called
    default preferred over app client
    nutzt benutzt verwendet mag möchte hat ist der die das den dem ein eine einen für mit im zu und
    sein seine seinen ihr ihre ihren nutzer nutzers benutzer benutzers heißt namens genannt werden
    usa utiliza prefiere prefere tiene tem es é el los las o os as un una um uma para con com en em
    de del y su sus seu sua usuario usuário
    utilise préfère est le la les une pour avec dans du des et son sa ses utilisateur
    preferisce ha è il lo gli per di suo utente
    пользователь пользователя пользуется использует предпочитает зовут его её в на для и с у
    kullanıcı kullanıcının kullanıyor kullanır diye hitap edilmek istiyor tercih ediyor adı ismi için ve ile bir
    المستخدم يستخدم يفضل يريد اسم اسمه اسمها هو هي له لها في من على إلى
    người dùng sử dụng thích muốn được gọi tên là của cho và có
    用户 使用 喜欢 叫 的 是 用 在
    ユーザー は が を に の で と も て い いる し する ば れ たい だ です ます
    사용자 사용자는 사용자의 사용 사용합니다 입니다`.split(/\s+/),
  ...ABOUT_SLOTS,
])

const splitter = new Intl.Segmenter(undefined, { granularity: 'word' })
const wordsIn = (text: string) =>
  [...splitter.segment(text.toLowerCase())].flatMap(({ segment, isWordLike }) =>
    isWordLike ? plainWords(segment) : [],
  )
/** The words in a piece of text: "user" in "user's", "utilise" in "j'utilise", "9" and "am" in "9am". */
const plainWords = (word: string) =>
  word.replace(/^(?:\p{L}|qu|dell)['’]|['’]s$/gu, '').match(/\p{N}+|[\p{L}\p{M}'’]+/gu) ?? []

/** A longer message may hold somebody's mail, as may one with paragraphs. */
const MAX_OWN_CHARS = 300
const mayBePasted = (text: string) => text.length > MAX_OWN_CHARS || /\n\s*\n/.test(text)

/**
 * Whether a sentence says nothing but what the user wrote in one of their messages, be it in other forms of the same
 * words. The words of a whole chat would make up any sentence, and those of a question or a refusal its opposite.
 */
export const isInOwnWords = (sentence: string, messages: string[]) =>
  // No message says that much, and the splitter would fill the memory with a text of a model that repeats itself.
  sentence.length <= 2 * MAX_OWN_CHARS &&
  messages.some((message) => {
    const text = message.replace(NOT_TO_FORGET, 'remember')
    if (mayBePasted(text.trim()) || isQuoted(text, sentence)) return false
    const said = text.split(SENTENCE_END).filter((part) => !isQuestion(part))
    const clauses = said.flatMap((part) => part.split(CLAUSE_END))
    // What a clause denies is not said.
    const counts = isDenial(sentence) ? clauses : clauses.filter((clause) => !isDenial(clause))
    return isInWordsOf(counts.join(' '), sentence)
  })

/** These deny nothing: "Don't forget that I use Gmail". */
const NOT_TO_FORGET =
  /(?:do not|don['’]?t|never) forget|vergiss nicht|nicht vergessen|n['’]oublie[sz]? pas|no (?:te )?olvides|non dimenticare|não (?:te |se )?esque[cç]as?|не забудь|đừng quên|لا تنس|(?:别|別|不要)忘[记記]?了?|忘れないで|잊지 ?마/gi

/** Whether all that a sentence says stands between quotation marks: others wrote it, unless it is to be remembered. */
const isQuoted = (text: string, sentence: string) => {
  const quotes = text.match(QUOTE) ?? []
  return (
    quotes.some((quote) => isInWordsOf(quote, sentence)) &&
    !ASKS_TO_REMEMBER.test(text.replace(QUOTE, ' '))
  )
}
const QUOTE = /["“„«「『][^"”“»」』]+["”“»」』]/g

const SENTENCE_END = /(?<=[.!?…]["”»)]?)\s+|(?<=[。！？])/
const CLAUSE_END = /(?<=[,;])\s+|(?<=[，；、])|\s(?=but\s)/i
/** Whether a text asks something. "Could you remember that I use Gmail?" does not. */
const isQuestion = (text: string) => /[?？؟]\W*$/.test(text) && !ASKS_TO_REMEMBER.test(text)
const ASKS_TO_REMEMBER =
  /remember|memori[sz]e|keep in mind|merk|retenir|souvenir|record(?:ar|es)|ricorda|lembra|запомн|hatırla|unutma|تذكر|nhớ|记住|記住|覚え|기억/i

const isDenial = (clause: string) =>
  DENIED_WITHIN.test(clause) || wordsIn(clause).some((word) => DENIALS.test(word))
const DENIALS =
  /^(?:not|never|no|nor|none|nothing|nobody|cannot|without|.*n['’]t|(?:does|did|ca|wo|is|are|was|were|have|has|had)nt|nicht|nie|niemals|kein\p{L}*|ohne|pas|jamais|sans|nunca|sin|non|senza|não|sem|не|нет|никогда|без|değil|yok|không|đừng|chưa|لا|ليس|لم|لن|بدون|別|别|勿|안|못)$/u
/**
 * Some languages write no blanks around their words for it, or put it into the verb: "kullanmıyorum", "istemez". Other
 * words end almost like that: "tamam", "chamam" and "Gomez". In French, "dont" denies nothing.
 */
const DENIED_WITHIN =
  /[不没沒않]|ない|なかっ|ません|m[ıiuü]yor|(?:[çklnpsştvz]|ste|\bye)m[ae][mz](?!\p{L})|\b(?:i|we|they) dont\b/iu

const isInWordsOf = (text: string, sentence: string) => {
  const written = new Set(wordsIn(text))
  const isWritten = (word: string) =>
    written.has(word) ||
    [...written].some((other) => isFormOf(word, other)) ||
    (isDenial(word) && isDenial(text))
  const letters = lettersOf(text)
  const { addresses, others } = partsOf(sentence)
  return (
    wordsIn(others).every((word) => ADDED.has(word) || isWritten(word)) &&
    addresses.every((address) => letters.includes(lettersOf(address)))
  )
}

/** Whether a word is a form of another: "uses" of "use", "invoices" of "invoice", "studies" of "study". */
const isFormOf = (word: string, other: string) =>
  isAlike(word, other) || isAlike(word.replace(/ies$/, 'y'), other)
const isAlike = (word: string, other: string) => {
  let same = 0
  while (same < word.length && word[same] === other[same]) same++
  const ends = [word.slice(same), other.slice(same)]
  const shortestStem = ends.includes('') ? 3 : 4
  return same >= shortestStem && /^\p{L}{0,3}$/u.test(ends.join(''))
}

/** Links, e-mail addresses, and numbers as long as those of accounts and telephones count as a whole. */
const partsOf = (sentence: string) => {
  const pieces = sentence.split(' ')
  const isAddress = (piece: string) => /@|:\/\/|\w\.\w/.test(piece)
  const rest = pieces.filter((piece) => !isAddress(piece)).join(' ')
  return {
    addresses: [...pieces.filter(isAddress), ...(rest.match(LONG_NUMBER) ?? [])],
    others: rest.replace(LONG_NUMBER, ' '),
  }
}
const LONG_NUMBER = /\d(?:[ ./-]?\d){5,}/g
const lettersOf = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')
