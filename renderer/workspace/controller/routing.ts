/*
 * Settles which designer takes on a project: the user picks one, or adds wishes and has the
 * service evaluate again. Both ways work on the `routing` part of the project's conversation,
 * which holds the brief, the last evaluation, the typed wishes and a `pending` flag that keeps the
 * two from overlapping. Each sets the flag before its call. A successful choice closes the
 * routing, a successful evaluation replaces the recommendation, and a failure makes the routing
 * usable again.
 */
import type { DesignerRecommendation } from '../../api/records/designer-routing'
import type { Project } from '../../api/records/project'
import { postDesignerSelection, postRoutingEvaluation } from '../../api/workspace-api'
import { normalizeImageSpec } from '../image-spec/normalize-image-spec'
import { acceptRuntime, markAssetsStale, refetchRuntime } from './answers'
import {
  changeConversation,
  clearErrorMessages,
  NO_SENT_ROWS,
  sentMessage,
  waitingMessage,
} from './conversation-rows'
import { joinTexts } from './join-texts'
import { showFailure, showNotice } from './notices'
import { whileUnderWay } from './requests'
import { CLOSED_ROUTING, currentDesignerId, localConversation } from './select-project'
import { adoptImageSpec, commitImageSpec } from './specification'
import type { Workspace } from './workspace'
import type { PendingBrief, RoutingState } from './workspace-state'

const CONTEXT_LOST = '当前匹配上下文已失效，请重新发送需求。'

/** What a designer is sought for in a project that was opened again. */
export function briefOfProject(project: Project): PendingBrief {
  // Neither assets nor notes are filled in from the project, and a missing summary becomes "". The
  // designer's own specification may replace the one given here.
  return {
    content: project.brief_summary ?? '',
    assets: [],
    count: project.target_image_count,
    spec: normalizeImageSpec(project),
    useDesignerDefaultImageSpec: true,
    routingNotes: '',
  }
}

export function editRoutingExtra(workspace: Workspace, extraText: string): void {
  const { projectId } = workspace.store.getState()
  changeRouting(workspace, projectId, { extraText })
}

/** Commissions the recommended designer, or else the one whom the page shows. */
export async function chooseDesigner(
  workspace: Workspace,
  recommendation?: DesignerRecommendation,
  mode: 'proposal' | 'direct' = 'proposal',
): Promise<void> {
  const state = workspace.store.getState()
  const { projectId } = state
  // Kept as it was before the call, with evaluation and typed wishes, because the `catch` below
  // puts this very object back.
  const { routing } = localConversation(state)
  const { brief, evaluation } = routing
  if (routing.pending) return
  if (!brief) {
    showNotice(workspace, 'error', CONTEXT_LOST)
    return
  }
  const direct = mode === 'direct'
  // An empty token counts as none. Direct mode with a token sends it and leaves
  // `manualDirectGeneration` false; direct mode without one sends `undefined` and true; proposal
  // mode sends `undefined` and false.
  const token = direct ? evaluation?.direct_generation_token || undefined : undefined
  // The answer brings the designer's own specification, which the composer then follows.
  const useDefaults = brief.useDesignerDefaultImageSpec && !state.imageSpecTouched
  // With the designer's defaults the shown specification isn't committed. Once the user has
  // touched it, it is, even if the brief allows the defaults.
  const spec = useDefaults ? state.imageSpec : commitImageSpec(workspace)

  clearErrorMessages(workspace, projectId)
  // The evaluation is left out, so the old recommendation isn't in the state during the wait. The
  // brief stays.
  changeConversation(workspace, projectId, {
    routing: { brief, extraText: '', pending: true },
    pendingMessage: sentMessage(
      'desktop-routing-choice',
      'user_message',
      choiceText(recommendation, direct),
    ),
    waitingMessage: waitingMessage(
      'desktop-routing-waiting',
      direct
        ? '我会创建委托并进入待生成确认。'
        : '我会沿用你的 Brief、素材和生成规格，进入正式提案流程。',
    ),
  })
  await whileUnderWay(workspace, 'selectDesigner', projectId, async () => {
    try {
      // The designer is worked out from the state before the call. An empty `designer_id` falls
      // back to the current designer as well.
      const runtime = await postDesignerSelection(projectId, {
        designerId: recommendation?.designer_id || currentDesignerId(state),
        directGenerationToken: token,
        manualDirectGeneration: direct && !token,
        useDesignerDefaultImageSpec: useDefaults,
      })
      changeConversation(workspace, projectId, { ...NO_SENT_ROWS, routing: CLOSED_ROUTING })
      acceptRuntime(workspace, runtime)
      adoptImageSpec(workspace, spec, runtime.project)
      markAssetsStale(workspace, projectId)
    } catch (error) {
      // The project still waits, so the user must be able to choose again.
      changeConversation(workspace, projectId, {
        waitingMessage: undefined,
        routing,
      })
      showFailure(workspace, error)
      // The service may have carried out the choice although the call failed, so its state is
      // asked for again. Nothing waits for this, and the request ends at once.
      void refetchRuntime(workspace, projectId)
    }
  })
}

/** Asks again for designers, with the user's further wishes. */
export async function rerunDesignerRouting(workspace: Workspace): Promise<void> {
  const state = workspace.store.getState()
  const { projectId } = state
  const { brief, evaluation, extraText, pending } = localConversation(state).routing
  const extra = extraText.trim()
  // Without new wishes there is nothing to ask again, and a choice or evaluation that is under way
  // goes first.
  if (!extra || pending) return
  if (!brief) {
    showNotice(workspace, 'error', CONTEXT_LOST)
    return
  }
  // Wishes add up over the runs: "warm colours", then "no people" gives two lines. An empty first
  // part is dropped, so no blank line comes before the first wish.
  const routingNotes = [brief.routingNotes, extra].filter(Boolean).join('\n')
  clearErrorMessages(workspace, projectId)
  // The brief keeps its old notes until the answer is there. Stored earlier, the new wish would be
  // added twice when a failed run is repeated.
  changeConversation(workspace, projectId, {
    routing: { brief, evaluation, extraText: '', pending: true },
    waitingMessage: waitingMessage(
      'desktop-routing-rerun',
      '我会把补充要求加入设计师能力匹配，再给出设计师建议。',
    ),
  })
  // This call isn't listed among the requests; `pending` alone holds off a second run or a choice,
  // so both endings must reset it.
  try {
    const answer = await postRoutingEvaluation({
      designerId: currentDesignerId(state),
      brief: brief.content,
      routingNotes,
      assetIds: brief.assets.map((asset) => asset.id),
      count: brief.count,
      spec: brief.spec,
    })
    changeConversation(workspace, projectId, NO_SENT_ROWS)
    // Merged into the routing as it is now, so wishes typed during the call are kept.
    changeRouting(workspace, projectId, {
      brief: { ...brief, routingNotes },
      evaluation: answer,
      pending: false,
    })
  } catch (error) {
    // Read afresh, since the user may have typed more meanwhile. The wish that failed is put
    // before that text, and neither is lost.
    const { routing } = localConversation(workspace.store.getState(), projectId)
    changeConversation(workspace, projectId, {
      waitingMessage: undefined,
      routing: { ...routing, extraText: joinTexts(extra, routing.extraText), pending: false },
    })
    showFailure(workspace, error)
  }
}

/**
 * Takes the project by name, because after a call the page may show another one. The routing is
 * read and written without a wait between, so no change gets lost.
 */
function changeRouting(
  workspace: Workspace,
  projectId: string,
  change: Partial<RoutingState>,
): void {
  const { routing } = localConversation(workspace.store.getState(), projectId)
  changeConversation(workspace, projectId, { routing: { ...routing, ...change } })
}

function choiceText(recommendation: DesignerRecommendation | undefined, direct: boolean): string {
  // Direct mode is told first, whether or not a designer was recommended.
  if (direct) return '跳过提案，直接进入设计。'
  if (!recommendation) return '继续使用当前设计师。'
  return `使用 ${recommendation.designer?.name ?? ''} 继续。`
}
