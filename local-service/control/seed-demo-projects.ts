/*
 * Fills the demo account with a fixed set of projects in various states, through the same control
 * call that tests use.
 */
import type { Control } from './control'
import type { ProjectSeed } from './seed-project'

const DAY = 24

/** The demo account's projects, newest first. */
const PROJECTS: readonly [name: string, seed: ProjectSeed][] = [
  ['柿柿如意秋季主图', { state: 'delivered' }],
  ['山野春茶包装海报', { state: 'delivered', hoursAgo: 2, imageCount: 2 }],
  ['手作陶杯详情首图', { state: 'delivered', hoursAgo: 3, imageCount: 3 }],
  ['城市夜跑招募海报', { state: 'directions', hoursAgo: DAY, imageCount: 1 }],
  ['儿童绘本书展主视觉', { state: 'questions', hoursAgo: 3 * DAY }],
  ['街角咖啡开业菜单', { state: 'designer_choice', hoursAgo: 6 * DAY }],
  ['溪谷民宿冬季宣传页', { state: 'delivered', hoursAgo: 92 * DAY, contract: 'legacy' }],
  ['旧书市集导览图', { state: 'generating', hoursAgo: 95 * DAY, ending: 'failed' }],
]

export function seedDemoProjects(control: Control): void {
  for (const [name, seed] of PROJECTS) {
    // `山野春茶包装海报` gets the title `山野春茶`, its first four characters. The first project has no
    // `hoursAgo`, so its brief stays undefined and `seedProject` uses its default.
    const brief = seed.hoursAgo
      ? `做一组${name}，标题用“${name.slice(0, 4)}”，画面干净。`
      : undefined
    control.seedProject({ ...seed, brief, project: { name } })
  }
}
