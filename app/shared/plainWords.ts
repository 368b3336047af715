/** What may follow without saying more, as in "Stop it now, please" and "No, thank you". */
const ENDING =
  'it|that|now|please|thanks|thank you(?: very much)?|bitte|danke|merci|gracias|grazie|obrigad[oa]'
const plainly = (words: string) =>
  new RegExp(`^(?:(?:please|bitte),? )?(?:${words})(?:,? (?:${ENDING}))*[.!]*$`, 'i')
const STOP = plainly('stop|cancel|wait|hold on|stopp|halt')
const NO = plainly('stop|cancel|no|stopp|halt|nein|non|não')

/** Whether the message says no more than "stop". */
export const isPlainStop = (text: string) => STOP.test(text)
/** Whether the message says no more than that something must not be done. "Wait" leaves that open. */
export const isPlainNo = (text: string) => NO.test(text)
