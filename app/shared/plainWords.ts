import { inPlainLetters } from './asRead'

// Each line has words of a few languages: of Europe from west to east, then of Asia.
const STOPS = [
  'stop|cancel|abort|stopp|halt|arrêtez?|annulez?|para|pare|detente|cancel[ae]|ferma|fermati|annulla',
  'стоп|остановись|отмена|dur|durdur|iptal|توقف|أوقف|قف|إلغاء',
  'dừng|ngừng|hủy|huỷ|停|停止|停下|取消|止めて|やめて|中止|ストップ|キャンセル|멈춰|그만|중지|취소',
]
const WAITS = [
  'wait|hold on|warte|warten sie|attends|attendez|esper[ae]|aspetta',
  'подожди|bekle|انتظر|đợi|đợi đã|等等|等一下|待って|잠깐',
]
const NOES = [
  'no|nope|nah|nein|non|não|нет|hayır|لا|không|不|不用|不要|不了|không cần|gerek yok|いいえ|いえ|いや|結構です|아니|아니요',
]

/** What may stand around them without saying more, as in "Stop it now, please" and "No, thank you". */
const AROUND = [
  'it|this|that|(?:right )?now|please|pls|plz|thanks|thank you|thx|very much',
  "bitte|danke|merci|s'il (?:te|vous) plaît",
  'gracias|por favor|grazie|per favore|obrigad[oa]|пожалуйста|спасибо',
  'lütfen|teşekkürler|teşekkür ederim|من فضلك|شكرا|الآن|lại|cảm ơn',
  '请|谢谢|ください|下さい|大丈夫です|ありがとう|ありがとうございます|감사합니다',
]

/** Whoever is in a hurry says it more than once. An "ok" behind it may take it back. */
const plainly = (...words: string[]) => {
  const [around, said] = [AROUND, words].map((list) => inPlainLetters(list.join('|')))
  return `(?:(?:ok|okay|hey|${around})[,、،]? ?)*(?:${said})(?:[,、،!]* ?(?:${around}|${said}))*[.!。]*`
}
const noes = plainly(...NOES)
/** "No, stop" is both. Without the comma, the two may say the opposite: "não para", "不要停". */
const afterNo = `(?:${noes}[,、،.!。] ?)?`
const STOP = new RegExp(`^${afterNo}${plainly(...STOPS, ...WAITS)}$`)
const NO = new RegExp(`^(?:${afterNo}${plainly(...STOPS)}|${noes})$`)

/** Whoever writes more has more to say. */
const MAX_PLAIN_CHARS = 80
const says = (pattern: RegExp) => (text: string) =>
  text.length <= MAX_PLAIN_CHARS && pattern.test(inPlainLetters(text).trim())

/** Whether the message says no more than "stop". */
export const isPlainStop = says(STOP)
/** Whether the message says no more than that something must not be done. "Wait" leaves that open. */
export const isPlainNo = says(NO)
