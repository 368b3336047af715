import type { NormalizedResponse } from '../../../modelAccess/interfaces/responsesReply'
import { conversationLostError } from '../../../modelAccess/modelErrors'
import type { Rectangle } from '../../../platform/desktop'
import type { ComputerUseDriver, CuaDriverOptions } from '../computerUseDriver'
import { openingText } from '../instructions'
import { answerPaused, answerReply, answerUnrouted, type PendingCalls } from './answers'
import { anthropicView, createPictures, type Frame, type ImageOptions } from './pictures'
import { createMessagesRequest } from './request'
import {
  hasImage,
  type Message,
  pruneOldScreenshots,
  textBlock,
  type UserBlock,
  withoutRefused,
} from './transcript'

const MAX_UNROUTED_RETRIES = 2
const NOTHING_PENDING: PendingCalls = { toolUses: [], blocks: [] }

type Options = { frame?: Frame; replyOnly?: boolean; retries?: number }

/** Speaks the Anthropic Messages interface, with the user's own key or by way of the hosted service. */
export const createAnthropicCuDriver = (options: CuaDriverOptions & ImageOptions) => {
  const { model, usage, sendTranscript } = createMessagesRequest(options)
  const { prepImage, zoomImage } = createPictures(options)

  // The service remembers nothing: each request tells it the whole conversation.
  let transcript: Message[] = []
  let pending = NOTHING_PENDING
  let view = anthropicView({})

  const converse = async (
    content: UserBlock[],
    { frame, replyOnly, retries = 0 }: Options,
  ): Promise<NormalizedResponse> => {
    const messages = pruneOldScreenshots([...transcript, { role: 'user', content }])
    // The model answers in the pixels of the newest screen that it was shown, and not every frame is.
    const shown = frame && hasImage(content, frame.image) ? frame : view
    const { reply, response } = await sendTranscript(messages, { view: shown, replyOnly })

    // Nothing is kept before there is a reply: after a failure the same tool uses are answered again.
    transcript = [...messages, { role: 'assistant', content: withoutRefused(reply.content) }]
    pending = { toolUses: reply.toolUses, blocks: response.computerCall?.blocks ?? [] }
    view = shown

    const { done, unknownCalls } = response
    if (!done || unknownCalls.length === 0 || retries === MAX_UNROUTED_RETRIES) return response
    // The model waits for results and is not finished.
    const retry = retries + 1
    options.debug?.('cua.unroutedToolAnswered', { names: unknownCalls, retry })
    return converse(answerUnrouted(pending), { retries: retry })
  }

  return {
    start: async ({ replyOnly, ...opening }) => {
      const frame = prepImage(opening)
      transcript = []
      pending = NOTHING_PENDING
      const goalText = openingText({ ...options, ...opening })
      return converse([textBlock(goalText), frame.image], { frame, replyOnly })
    },
    next: async (answer) => {
      // An earlier driver had the conversation, of this provider or another.
      if (transcript.length === 0) throw conversationLostError('This conversation is not known.')
      const frame = answer.imageDataUrl ? prepImage(answer) : undefined
      const zoom = (rect: Rectangle) => zoomImage(answer, rect)
      return converse(answerReply(pending, { ...answer, image: frame?.image, zoom }), { frame })
    },
    resume: async ({ replyOnly, ...news }) => {
      const frame = prepImage(news)
      return converse(answerPaused(pending, { ...news, image: frame.image }), { frame, replyOnly })
    },
    displaySize: () => view.display,
    model,
    usage,
    userTextImages: true,
  } satisfies ComputerUseDriver
}
