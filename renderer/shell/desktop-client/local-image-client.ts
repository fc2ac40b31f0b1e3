/*
 * Passes work on local images to the host, or to the development server and browser helpers when
 * the host lacks the method. Jobs are submitted, acted on and listed through one host method,
 * jobAction, whose first argument names the action. Changes come back through subscribeJobs, which
 * listens to the host or else polls the same list that listJobs reads.
 */
import type { SaveAllImagesItem } from '../../../contract/assets'
import type {
  LocalGeneration,
  LocalImageJob,
  LocalImageJobAction,
  LocalImageJobResult,
  LocalImageKind,
  LocalImageRequest,
} from '../../../contract/local-images'
import { getDesktopBridge } from './desktop-bridge'
import { devBridgeRequest } from './dev-bridge-request'
import {
  devSaveLocalImageAs,
  devSaveRemoteImageAs,
  readDevelopmentEnvironment,
} from './without-host'

const JOB_POLL_MS = 1000

type JobList = LocalImageJobAction['list']['result']
/**
 * These verbs share one input and answer with a single job; list and submit differ in both and
 * have methods of their own.
 */
type JobVerb = 'get' | 'cancel' | 'resume' | 'retry'

/** The queue of images that the user's own models make, and the pictures saved on this machine. */
export const localImageClient = {
  async listJobs(projectId?: string): Promise<JobList> {
    const bridge = getDesktopBridge()
    if (!bridge) return devBridgeRequest('/image-jobs/list', { projectId })
    // A host that lacks job actions yields an empty list here and is not replaced by the
    // development server. The await stands inside the parentheses, so an answer of null also
    // becomes an empty list.
    return (await bridge.images?.jobAction?.('list', { projectId })) ?? { jobs: [] }
  },

  async jobAction(
    action: JobVerb,
    input: LocalImageJobAction['retry']['input'],
  ): Promise<LocalImageJob> {
    return (
      getDesktopBridge()?.images?.jobAction?.(action, input) ??
      devBridgeRequest(`/image-jobs/${action}`, input)
    )
  },

  async submitJob(
    request: LocalImageRequest,
    kind: LocalImageKind = 'generation',
  ): Promise<LocalImageJob> {
    return (
      getDesktopBridge()?.images?.jobAction?.('submit', { request, kind }) ??
      devBridgeRequest('/image-jobs/submit', { request, kind })
    )
  },

  subscribeJobs(listener: (job: LocalImageJob) => void): () => void {
    // Polling reports the listed jobs again each time, changed or not, so a listener must accept
    // the same job repeatedly.
    return getDesktopBridge()?.images?.onJobChanged?.(listener) ?? pollJobs(listener)
  },

  async generateLocal(request: LocalImageRequest): Promise<LocalImageJobResult> {
    return (
      getDesktopBridge()?.images?.generateLocal?.(request) ??
      devBridgeRequest('/images/generate', request)
    )
  },

  async reviseLocal(request: LocalImageRequest): Promise<LocalImageJobResult> {
    return (
      getDesktopBridge()?.images?.reviseLocal?.(request) ??
      devBridgeRequest('/images/revise', request)
    )
  },

  async listLocal(projectId: string): Promise<{ items: LocalGeneration[] }> {
    return (
      getDesktopBridge()?.images?.listLocal?.(projectId) ??
      devBridgeRequest('/images/list', { projectId })
    )
  },

  async revealLocalImage(generationId: string): Promise<boolean> {
    return (
      getDesktopBridge()?.images?.revealLocalImage?.(generationId) ??
      devBridgeRequest('/images/reveal', { generationId })
    )
  },

  async saveLocalImageAs(generationId: string): Promise<boolean> {
    return (
      getDesktopBridge()?.images?.saveLocalImageAs?.(generationId) ??
      devSaveLocalImageAs(generationId)
    )
  },

  async saveAllImages(items: SaveAllImagesItem[]): Promise<boolean> {
    const bridge = getDesktopBridge()
    if (!bridge) return devBridgeRequest('/images/save-all', { items })
    // Without a bridge the development server saves the images, but a host that lacks the method
    // needs a restart, so the user is told so.
    if (!bridge.images?.saveAllImages) throw new Error('请重启客户端以启用下载全部。')
    return bridge.images.saveAllImages(items)
  },

  async saveRemoteImageAs(variantId: string): Promise<boolean> {
    return (
      getDesktopBridge()?.images?.saveRemoteImageAs?.(variantId) ??
      devSaveRemoteImageAs(await readDevelopmentEnvironment(), variantId)
    )
  },
}

function pollJobs(listener: (job: LocalImageJob) => void): () => void {
  let stopped = false
  const timer = setInterval(async () => {
    // A poll that fails is made up for by the next one.
    const { jobs } = await localImageClient.listJobs().catch((): JobList => ({ jobs: [] }))
    // Clearing the timer does not stop a request already under way; the flag keeps its late answer
    // from reaching a listener that has unsubscribed.
    if (!stopped) jobs.forEach(listener)
  }, JOB_POLL_MS)
  return () => {
    stopped = true
    clearInterval(timer)
  }
}
