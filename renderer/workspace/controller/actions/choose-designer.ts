/*
 * Carries out the designer step of a project's conversation: it submits the user's choice of
 * designer, or asks for new recommendations with extra wishes. Both paths start from a snapshot of
 * the open project's routing, mark it as pending next to a waiting message, and write the outcome
 * back under the project id taken at the start, even if the user has opened another project by
 * then. After a failure the choice is offered again, unless the job has already moved past this
 * step.
 */
import { DesktopApiError } from '../../../api/client/desktop-api-error'
import type { DesignerRecommendation } from '../../../api/records/designer-routing'
import { evaluateDesignerRouting, postDesignerSelection } from '../../../api/workspace-api'
import { joinTexts } from '../../composer/drafts/unsent-work'
import { needsDesigner } from '../selectors/job'
import { CLOSED_ROUTING, currentDesignerId, localConversation } from '../selectors/project'
import type { Workspace } from '../state/workspace'
import type { RoutingState } from '../state/workspace-state'
import {
  clearErrorMessages,
  createUserMessage,
  createWaitingMessage,
  NO_PENDING_MESSAGES,
  updateConversation,
} from '../updates/conversation'
import { acceptRuntime, markAssetsStale, refetchRuntime } from '../updates/query-cache'
import { showError, showToast } from '../updates/toasts'
import { trackRequest } from '../updates/track-request'
import { adoptImageSpec, commitImageSpec } from './image-spec'

const CONTEXT_LOST = '当前匹配上下文已失效，请重新发送需求。'
/** A request that was rejected with one of these statuses would be rejected again. */
const FINAL_REJECTIONS = [400, 404, 409, 410, 422]

/**
 * Changes only the text of the extra wishes. The brief, the evaluation and the pending flag stay
 * as they are in the store.
 */
export function editRoutingExtra(workspace: Workspace, extraText: string): void {
  const { projectId } = workspace.store.getState()
  updateRouting(workspace, projectId, { extraText })
}

/** Selects the recommended designer, or the current one without a recommendation. */
export async function chooseDesigner(
  workspace: Workspace,
  recommendation?: DesignerRecommendation,
  mode: 'proposal' | 'direct' = 'proposal',
): Promise<void> {
  const state = workspace.store.getState()
  const { projectId } = state
  const { routing } = localConversation(state)
  const { brief, evaluation } = routing
  // A second choice made while the first is on its way is dropped without a message, so one step
  // can't be submitted twice.
  if (routing.pending) return
  if (!brief) {
    showToast(workspace, 'error', CONTEXT_LOST)
    return
  }
  const direct = mode === 'direct'
  // `||` turns an empty token into undefined too, so that the request below counts as a manual
  // direct generation instead of carrying an empty token.
  const token = direct ? evaluation?.direct_generation_token || undefined : undefined
  // With `useDefaults`, the response carries the designer's image spec and the composer adopts it.
  const useDefaults = brief.useDesignerDefaultImageSpec && !state.imageSpecTouched
  const spec = useDefaults ? state.imageSpec : commitImageSpec(workspace)

  clearErrorMessages(workspace, projectId)
  // The evaluation is left out here, which removes the recommendations from the state during the
  // request. The local `routing` still holds them for the catch block.
  updateConversation(workspace, projectId, {
    routing: { brief, extraText: '', pending: true },
    pendingMessage: createUserMessage(
      'desktop-routing-choice',
      'user_message',
      choiceText(recommendation, direct),
    ),
    waitingMessage: createWaitingMessage(
      'desktop-routing-waiting',
      direct
        ? '我会创建委托并进入待生成确认。'
        : '我会沿用你的 Brief、素材和生成规格，进入正式提案流程。',
    ),
  })
  await trackRequest(workspace, 'selectDesigner', projectId, async () => {
    try {
      // A direct choice with a token sends that token and no manual flag. A direct choice without
      // one sets `manualDirectGeneration`, and a proposal sends neither.
      const runtime = await postDesignerSelection(projectId, {
        designerId: recommendation?.designer_id || currentDesignerId(state),
        directGenerationToken: token,
        manualDirectGeneration: direct && !token,
        useDesignerDefaultImageSpec: useDefaults,
      })
      updateConversation(workspace, projectId, { ...NO_PENDING_MESSAGES, routing: CLOSED_ROUTING })
      acceptRuntime(workspace, runtime)
      adoptImageSpec(workspace, spec, runtime.project)
      markAssetsStale(workspace, projectId)
    } catch (error) {
      // The state is read again, because the snapshot from before the request can't show a job
      // that has arrived since.
      const { appliedJob } = localConversation(workspace.store.getState(), projectId)
      if (appliedJob && !needsDesigner(appliedJob)) {
        // The service has received the choice, as the page has learned in the meantime.
        updateConversation(workspace, projectId, NO_PENDING_MESSAGES)
        return
      }
      // The project is still waiting for a designer, so offer the choice again. With a token, the
      // panel offers only direct generation, so a rejected token is removed.
      const isRejected = error instanceof DesktopApiError && FINAL_REJECTIONS.includes(error.status)
      // `routing` is the snapshot from before the request, so its pending flag is unset and the
      // extra text comes back with it. With a token, a 409 drops the token, while a 500 or a lost
      // connection keeps it for another try.
      updateConversation(workspace, projectId, {
        waitingMessage: undefined,
        routing: token && isRejected ? withoutToken(routing) : routing,
      })
      showError(workspace, error)
      void refetchRuntime(workspace, projectId)
    }
  })
}

/** Requests new recommendations with the user's extra preferences. */
export async function rerunDesignerRouting(workspace: Workspace): Promise<void> {
  const state = workspace.store.getState()
  const { projectId } = state
  const { brief, evaluation, extraText, pending } = localConversation(state).routing
  // Text made of spaces alone counts as empty, so it sends nothing.
  const extra = extraText.trim()
  if (!extra || pending) return
  if (!brief) {
    showToast(workspace, 'error', CONTEXT_LOST)
    return
  }
  // Notes add up over several runs: 'A' followed by 'B' is sent as 'A\nB'. The filter keeps
  // missing notes from leaving an empty first line.
  const routingNotes = [brief.routingNotes, extra].filter(Boolean).join('\n')
  clearErrorMessages(workspace, projectId)
  // The input is emptied at once and the old evaluation stays, so whatever is typed from now on
  // belongs to the next run.
  updateConversation(workspace, projectId, {
    routing: { brief, evaluation, extraText: '', pending: true },
    waitingMessage: createWaitingMessage(
      'desktop-routing-rerun',
      '我会把补充要求加入设计师能力匹配，再给出设计师建议。',
    ),
  })
  try {
    const response = await evaluateDesignerRouting({
      designerId: currentDesignerId(state),
      brief: brief.content,
      routingNotes,
      assetIds: brief.assets.map((asset) => asset.id),
      count: brief.count,
      spec: brief.spec,
    })
    // The combined notes enter the brief only after a success. If they were stored earlier, a
    // retry after a failure would add the same wish twice.
    updateConversation(workspace, projectId, NO_PENDING_MESSAGES)
    updateRouting(workspace, projectId, {
      brief: { ...brief, routingNotes },
      evaluation: response,
      pending: false,
    })
  } catch (error) {
    // Reads the routing as it is now, to keep what the user typed during the request. The wish
    // that failed is joined in front of that newer text.
    const { routing } = localConversation(workspace.store.getState(), projectId)
    updateConversation(workspace, projectId, {
      waitingMessage: undefined,
      routing: { ...routing, extraText: joinTexts(extra, routing.extraText), pending: false },
    })
    showError(workspace, error)
  }
}

/**
 * Builds a new object, so the snapshot passed in keeps its token. A missing evaluation stays
 * missing.
 */
function withoutToken({ evaluation, ...routing }: RoutingState): RoutingState {
  return {
    ...routing,
    evaluation: evaluation && { ...evaluation, direct_generation_token: undefined },
  }
}

/**
 * Merges the change into the routing now in the store, not into a caller's older snapshot, so
 * fields that the change doesn't name keep their latest values.
 */
function updateRouting(
  workspace: Workspace,
  projectId: string,
  change: Partial<RoutingState>,
): void {
  const { routing } = localConversation(workspace.store.getState(), projectId)
  updateConversation(workspace, projectId, { routing: { ...routing, ...change } })
}

/**
 * The direct mode is checked first, so it decides the text even when a recommendation is passed
 * along.
 */
function choiceText(recommendation: DesignerRecommendation | undefined, direct: boolean): string {
  if (direct) return '跳过提案，直接进入设计。'
  if (!recommendation) return '继续使用当前设计师。'
  return `使用 ${recommendation.designer?.name ?? ''} 继续。`
}
