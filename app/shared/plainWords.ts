const plainly = (words: string) =>
  new RegExp(`^(?:please )?(?:${words})(?: (?:it|that|now|please))?[.!]*$`, 'i')
const STOP = plainly('stop|cancel|wait|hold on')
const NO = plainly('stop|cancel|no')

/** Whether the message says no more than "stop". */
export const isPlainStop = (text: string) => STOP.test(text)
/** Whether the message says no more than that something must not be done. "Wait" leaves that open. */
export const isPlainNo = (text: string) => NO.test(text)
