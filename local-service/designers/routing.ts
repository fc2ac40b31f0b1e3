/*
 * Produces one of three fixed routing results, chosen by `form` and not by analysing the brief.
 * The caller's notes affect just the wording of the recommendation text, while designers, scores
 * and threshold stay the same.
 */
import type { Designer } from './designer'

/**
 * Whether another designer suits a brief better, or the brief is complete enough to skip proposals.
 */
export interface RoutingEvaluation {
  action: 'recommend' | 'routing_unavailable' | 'continue'
  recommendations: Recommendation[]
  assistant_text: string
  prompt_readiness: { eligible: boolean; score: number; threshold: number }
  /**
   * Present only when the action is 'continue', where the client may skip the proposals.
   */
  direct_generation_token?: string
}

interface Recommendation {
  designer_id: string
  designer: Designer
  reason: string
  risk?: string
  suggested_questions?: string[]
}

/**
 * These are names of prepared results, not actions: 'eligible' yields the action 'continue'.
 */
export type RoutingForm = 'recommend' | 'routing_unavailable' | 'eligible'

export function evaluateRouting(
  designers: readonly Designer[],
  form: RoutingForm,
  preferences = '',
): RoutingEvaluation {
  // The assertion requires the given list to contain the id. Otherwise `designer` would be
  // undefined at run time despite its type.
  const recommended = (id: string) => ({
    designer_id: id,
    designer: designers.find((designer) => designer.id === id)!,
  })
  // Shared by the three results so that `eligible` agrees with the score: 36 and 64 fall below 85,
  // and 92 reaches it.
  const threshold = 85
  // There is no default case, so a new form needs a case of its own.
  switch (form) {
    case 'routing_unavailable':
      return {
        action: 'routing_unavailable',
        recommendations: [],
        assistant_text: '',
        prompt_readiness: { eligible: false, score: 36, threshold },
      }
    case 'eligible':
      return {
        action: 'continue',
        recommendations: [],
        assistant_text: '主体、用途、文案和尺寸都说清楚了。',
        prompt_readiness: { eligible: true, score: 92, threshold },
        direct_generation_token: 'direct-generation-92',
      }
    case 'recommend':
      return {
        action: 'recommend',
        recommendations: [
          {
            ...recommended('suxiaoman'),
            reason: '擅长食物与节气题材，画面干净。',
          },
          {
            ...recommended('ayan'),
            reason: '熟悉礼盒陈列和打样要求。',
            risk: '需要一张礼盒实拍，暂时没有照片时只能按文字推测结构。',
            suggested_questions: ['礼盒的尺寸和材质是什么？', '开盖方式是天地盖还是抽屉盒？'],
          },
        ],
        assistant_text: preferences
          ? `已按你的补充“${preferences}”重新匹配，下面两位更对路。`
          : '插画类礼盒更看重造型和配色，下面两位更对路。',
        prompt_readiness: { eligible: false, score: 64, threshold },
      }
  }
}
