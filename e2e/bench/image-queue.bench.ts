/*
 * Checks that old jobs in a queue do not slow down a new one. Two queues are prepared, each from a
 * file of its own in a temporary folder, one with 2,000 settled jobs and one with 20. Each run
 * then times one new job from its submission until the queue reports it as done.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { LocalImageScheduler } from '../../app/src/local-images/queue/local-image-scheduler'
import { ownerKey } from '../../app/src/local-images/queue/queue-records'
import { compare } from './compare'

const ACTOR = { apiOrigin: 'https://api.example', userId: 7 }
const PROMPT = '柿饼礼盒秋季主图，标题“柿柿如意”，暖色木桌，柔和侧光。'.repeat(20)

export async function measure(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-bench-'))
  const [many, few] = [2000, 20].map((count) => openQueue(join(folder, String(count)), count))
  try {
    await compare('One image of an own model, 2,000 old jobs against 20', 1.5, 31, {
      ours: () => timeImage(many!),
      bare: () => timeImage(few!),
    })
  } finally {
    rmSync(folder, { recursive: true })
  }
}

/** A queue with settled jobs of four images each, whose next images finish at once. */
function openQueue(filePath: string, jobCount: number): LocalImageScheduler {
  // The items are numbered across jobs: item 2 of job 3 gets 3 * 4 + 2 = 14. The `sequence` saved
  // below is one past the highest number, 80 for 20 jobs with the numbers 0 to 79.
  const jobs = Array.from({ length: jobCount }, (_, job) => ({
    id: `job-${job}`,
    owner: ownerKey(ACTOR),
    ...ACTOR,
    projectId: `project-${job}`,
    items: Array.from({ length: 4 }, (_, item) => ({
      id: `item-${job}-${item}`,
      sequence: job * 4 + item,
      status: 'succeeded',
      input: { prompts: [PROMPT], planIndex: item + 1 },
      results: [{ id: `image-${job}-${item}`, prompt: PROMPT }],
    })),
  }))
  writeFileSync(filePath, JSON.stringify({ jobs, policies: {}, sequence: jobCount * 4 }))
  const profile = { id: 'mine', enabled: true, provider: '', baseUrl: '', modelId: 'flux' }
  const scheduler = new LocalImageScheduler({
    filePath,
    readProfile: () => ({
      ...profile,
      name: '',
      encryptedApiKey: '',
      apiKeyEncoding: '',
      createdAt: '',
      updatedAt: '',
    }),
    // No model is called, so the time measured is the queue's own work.
    execute: async () => ({ items: [] }),
  })
  // The same actor owns the stored jobs.
  scheduler.setActor(ACTOR)
  return scheduler
}

async function timeImage(queue: LocalImageScheduler): Promise<number> {
  const startedAt = performance.now()
  const { id } = queue.submit({ prompts: [PROMPT] }, 'prompt_regeneration')
  await queue.wait(id)
  return performance.now() - startedAt
}
