import { joinGiven } from '../../../shared/joinGiven'
import type { Conversation, Message } from '../../../shared/records/conversation'
import type { InputAction } from '../../input/inputAction'
import { normalizeAimClickTarget } from './aimTarget'
import { inferClickSurface, type OnPlatform } from './clickSurface'
import { asksForDoubleClick, goalRequiresDoubleClick } from './doubleClick'
import { extractLikelyFileName } from './fileNames'

type AimClick = Extract<InputAction, { type: 'aimClick' }>
/** A click on what a model has seen. Where exactly that is, the program finds out itself. */
export type GroundedClick = Extract<InputAction, { type: 'aimClick' | 'clickAt' }>

export const isClick = (action: InputAction) => isGroundedClick(action) || action.type === 'click'

export const isGroundedClick = (action: InputAction): action is GroundedClick =>
  action?.type === 'aimClick' || action?.type === 'clickAt'

/** What the user wants done. While a plan runs, that is more than they have written last, such as "use Outlook". */
export const findLastUserGoal = ({
  messages = [],
  plan,
}: {
  messages?: Partial<Pick<Message, 'role' | 'text'>>[]
  plan?: Conversation['plan']
}) => {
  if (plan?.status === 'running') {
    const { userGoal, amendments = [], goal } = plan
    return joinGiven([userGoal, ...amendments, goal])
  }
  return messages.findLast(({ role, text }) => role === 'user' && text?.trim())?.text?.trim() ?? ''
}

/** A model's actions, with clicks as the user's goal wants them. */
export const normalizeInputActionsForGoal = (
  actions: InputAction[] = [],
  userGoal = '',
  options?: OnPlatform,
) =>
  clampToSingleClick(
    actions.map((action): InputAction => {
      if (action?.type === 'aimClick') return normalizeAimClick(action, userGoal, options)
      if (action?.type !== 'click' && action?.type !== 'clickAt') return action
      // Nobody has said what is there: it may as well be the button that pays.
      const isDouble = action.double
        ? goalRequiresDoubleClick(userGoal)
        : asksForDoubleClick(userGoal)
      return withDouble(action, isDouble)
    }),
  )

/** Only the words say where a target lies. */
const normalizeAimClick = (
  { surface: _surface, surfaceInferred: _inferred, ...click }: AimClick,
  userGoal: string,
  options?: OnPlatform,
) => {
  const target = normalizeAimClickTarget(click.target, userGoal, options)
  // The words for the surface may no longer be in the new target.
  const { surface, inferred } = inferClickSurface(click.target, userGoal, options) ?? {}
  const isApp = surface && surface !== 'desktop' && !extractLikelyFileName(target)
  const aimed: AimClick = {
    ...click,
    target,
    ...(surface && { surface }),
    ...(inferred && { surfaceInferred: true }),
  }
  const saysDouble = click.double === true
  return withDouble(aimed, !isApp && goalRequiresDoubleClick(userGoal, target, saysDouble))
}

/** The second press of another button would hit the menu that the first one opens. */
const withDouble = <Click extends Extract<InputAction, { double?: boolean }>>(
  { double: _, ...click }: Click,
  isDouble: boolean,
) => ({ ...click, ...(isDouble && (click.button ?? 'left') === 'left' && { double: true }) })

/** Leaves out the second click and all after it: that needs a picture of what the first one has changed. */
export const clampToSingleClick = (actions: InputAction[]) => {
  const [, second] = actions.flatMap((action, at) => (isGroundedClick(action) ? at : []))
  return actions.slice(0, second)
}
