/*
 * Passes the user's actions on local jobs to the host, and reports a finished local generation to
 * the service. After an action, the queries for jobs and images are invalidated so that the page
 * follows. The report compares the store with reportedGenerations, fetches a fresh list of images,
 * compares again, records the list and only then sends.
 */
import type { LocalGeneration, LocalImageJob } from '../../../contract/local-images'
import { desktopClient } from '../../api/client/desktop-client'
import { localImagesKey, localJobsKey } from '../../api/queries/query-keys'
import type { Project } from '../../api/records/project'
import { postLocalCompletion } from '../../api/workspace-api'
import type { LocalJobAction } from '../delivery/local-job-summary'
import { acceptProject } from './answers'
import { changeConversation, NO_SENT_ROWS } from './conversation-rows'
import { chosenProfileId, localSpecFields } from './local-request'
import { showFailure, showNotice } from './notices'
import { localImagesQuery } from './project-queries'
import { whileUnderWay } from './requests'
import { isUnderWay } from './select-activity'
import { lastGeneration } from './select-local-images'
import { isRetired } from './select-project'
import { commitImageSpec } from './specification'
import type { Workspace } from './workspace'

export async function runLocalJobAction(
  workspace: Workspace,
  { action, id }: { action: LocalJobAction; id: string },
): Promise<void> {
  const { store, queryClient } = workspace
  const state = store.getState()
  const { projectId } = state
  // One action at a time for the whole project: a click on another job is dropped while the first
  // action runs.
  if (isRetired(state) || isUnderWay(state, 'runLocalJobAction')) return
  // An id that is no longer listed still goes to the host. A retry of it counts as one without a
  // manifest and takes the current specification.
  const job = state.localJobs.find((candidate) => candidate.id === id)
  // The images of a manifest keep the size that they were ordered with.
  const imageSpec =
    action === 'retry' && !job?.workflowManifestSha256
      ? localSpecFields(commitImageSpec(workspace))
      : undefined
  await whileUnderWay(workspace, 'runLocalJobAction', projectId, async () => {
    try {
      const profileId = chosenProfileId(state.modelChoice)
      // The invalidation that follows is awaited as well, so the action stays under way until the
      // lists have been asked for again.
      await desktopClient.images.jobAction(action, { jobId: id, imageSpec, profileId })
      await Promise.all([
        queryClient.invalidateQueries({ queryKey: localJobsKey(projectId) }),
        queryClient.invalidateQueries({ queryKey: localImagesKey(projectId) }),
      ])
    } catch (error) {
      showFailure(workspace, error)
    }
  })
}

/** Tells the service, once, that the host has made all images of the shown project. */
export async function reportFinishedGeneration(workspace: Workspace): Promise<void> {
  const { store, queryClient } = workspace
  const state = store.getState()
  const { project } = state.runtime
  const job = lastGeneration(state.localJobs)
  if (!project || isRetired(state) || project.status === 'delivered') return
  // Only the last generation counts; an earlier success says nothing while a later job is running
  // or has failed.
  if (job?.status !== 'succeeded') return
  // This first look uses the list on the page and spares a request. The second look uses the
  // fetched list, which is the one that gets recorded.
  if (isReported(workspace, project, state.localImages)) return
  if (isUnderWay(state, 'reportLocalGenerationComplete')) return

  await whileUnderWay(workspace, 'reportLocalGenerationComplete', project.id, async () => {
    // The list on the page can be older than the jobs and lack the last picture.
    const { items } = await queryClient
      .fetchQuery({ ...localImagesQuery(project.id), staleTime: 0 })
      .catch(() => ({ items: [] }))
    // A failed fetch has become an empty list by now. It ends here without a record, so a later
    // call can try again.
    if (items.length === 0 || isReported(workspace, project, items)) return
    // Recorded before the report is sent, not after it succeeds. A report that fails is therefore
    // not repeated by later calls for the same number of images; the user gets one notice.
    store.setState(({ reportedGenerations }) => ({
      reportedGenerations: [...reportedGenerations, reportKey(project, items)],
    }))
    await reportLocalGenerationComplete(workspace, project, job)
  })
}

async function reportLocalGenerationComplete(
  workspace: Workspace,
  project: Project,
  { items, workflowManifestSha256 }: LocalImageJob,
): Promise<void> {
  // A job has several items and each can have several results; the report counts the results.
  const images = items.flatMap(({ results }) => results)
  try {
    // Thrown inside the try so that this case ends like a failed request: a notice with the same
    // prefix, and the sent rows cleared.
    if (project.generation_manifest && !workflowManifestSha256) {
      throw new Error(
        '这批图片由旧版客户端生成，任务未记录方案版本；图片仍保存在本机，当前项目无法自动同步交付状态。请先下载保存图片。',
      )
    }
    // At least 1 is reported, even where the job lists no results. Profile and model are those of
    // the first image and stand for the whole batch.
    const answer = await postLocalCompletion(project.id, {
      imageCount: Math.max(1, images.length),
      manifestSha256: workflowManifestSha256,
      profileName: images[0]?.profileName ?? '',
      modelId: images[0]?.modelId ?? '',
    })
    acceptProject(workspace, answer.project)
    showNotice(workspace, 'success', '本机图片已生成并保存到本地。')
  } catch (error) {
    showFailure(workspace, error, '本机图片已生成，但项目状态同步失败：')
  }
  changeConversation(workspace, project.id, NO_SENT_ROWS)
}

function isReported(
  { store }: Workspace,
  project: Project,
  items: readonly LocalGeneration[],
): boolean {
  return store.getState().reportedGenerations.includes(reportKey(project, items))
}

function reportKey(project: Project, items: readonly LocalGeneration[]): string {
  // Counts the images and doesn't look at which they are. Project p1 with 3 images gives "p1:3"; a
  // fourth gives "p1:4", which is not recorded yet, so the project can be reported again.
  return `${project.id}:${items.length}`
}
