/*
 * Holds the four poster plans and picks one by image index. A proposal takes its titles, purposes
 * and prompts from the plans, and image making takes the poster and the title. Indexes beyond the
 * last plan start again at the first, and the version in the image recipe counts on the same cycle
 * of four, so a change in the number of plans affects both.
 */
import type { PosterName } from '../images/image-recipe'

interface PosterPlan {
  poster: PosterName
  title: string
  purpose: string
  /** The headline used when the brief is about persimmons. */
  slogan: string
  /**
   * The headline must stay in quotes right after the first “标题”, because quotedHeadline later
   * reads it back from the prompt for the image recipe.
   */
  imagePrompt(headline: string): string
}

/** One plan for each poster, in the order in which they are proposed. */
const POSTER_PLANS: readonly PosterPlan[] = [
  {
    poster: 'persimmon-cover',
    title: '封面主视觉',
    purpose: '第一眼认出主角和名字，适合列表首图。',
    slogan: '柿柿如意',
    imagePrompt: (headline) =>
      `竖版商品主图。深松绿背景，左上方一束柔和的侧光。画面下方是一枚饱满的红柿，果蒂与两片叶子清晰，表面有细腻的高光；左右各放一枚小柿子，落在同一条台面上。
右侧竖排标题“${headline}”，米白色粗宋体，四字等距；标题左侧竖排小字“秋日限定礼盒”。左上角两行短句“自然晾晒”“四十天”。
整体是带一点纸感的暖色插画，不出现价格、人物和其他标志。`,
  },
  {
    poster: 'persimmon-drying',
    title: '晾晒场景',
    purpose: '交代工艺和时间，让人相信这份甜。',
    slogan: '四十天，晒一口甜',
    imagePrompt: (headline) =>
      `竹竿上挂满去皮的柿子，六列，墙面有清楚的斜影；米黄色土墙，午后的阳光从左侧照来。
底部一条柿红色横幅，标题“${headline}”，米白色粗宋体，下面一行小字“不加糖 · 不熏硫 · 自然上霜”。
画面整齐、安静，不出现人物和价格。`,
  },
  {
    poster: 'persimmon-gift-box',
    title: '九格礼盒',
    purpose: '俯拍礼盒全貌，说明装了什么、送给谁。',
    slogan: '九枚如意',
    // “柿” is quoted before the headline here; it is the word “标题” that leads quotedHeadline to the
    // right quote.
    imagePrompt: (headline) =>
      `俯视一只打开的木色九宫格礼盒，八格各放一枚柿饼，正中一格是红字“柿”的纸签；柿橙色背景，柔和投影。
左上标题“${headline}”，米白色粗宋体，下面一行小字“一盒九格，送长辈、送同事都体面”。
左下“净重 900 克”，右下“中秋前发货”。`,
  },
  {
    poster: 'mid-autumn-night',
    title: '中秋夜景',
    purpose: '节日当晚发布，留住氛围。',
    slogan: '今晚的月亮，配一枚柿子',
    imagePrompt: (headline) =>
      `深蓝夜空，左上方一轮暖黄满月，右侧伸入一枝挂着三枚红柿的枝条，叶缘有月光。
左下标题“${headline}”，米黄色粗宋体。
画面安静，大面积留白，不出现人物和建筑。`,
  },
]

export function posterPlan(planIndex: number): PosterPlan {
  // Indexes start at 1: 1 gives entry 0, 4 gives entry 3, and 5 gives (5 - 1) % 4 = 0 again.
  return POSTER_PLANS[(planIndex - 1) % POSTER_PLANS.length]!
}
