import { DEFAULT_MAX_CONCURRENT_REQUESTS } from '../../image-models/profile-input'
import type { ImageModelProfileRecord } from '../../schemas/image-model-profile'
import type { LocalImageJobRecord } from './queue-records'

export interface DispatchState {
  /** The job of the next queued item. */
  job: LocalImageJobRecord
  profile: ImageModelProfileRecord
  /** The job of each running item, of all users. */
  running: readonly LocalImageJobRecord[]
  capacity: number
  ownerLimit: number
}

/** Whether the limits of the machine, the user and the model allow one more running item. */
export function isWithinLimits(dispatch: DispatchState): boolean {
  const { job, profile, running, capacity, ownerLimit } = dispatch
  const ownerCount = running.filter(({ owner }) => owner === job.owner).length
  const profileCount = running.filter(({ profileId }) => profileId === job.profileId).length
  const profileLimit = profile.maxConcurrentRequests ?? DEFAULT_MAX_CONCURRENT_REQUESTS
  return running.length < capacity && ownerCount < ownerLimit && profileCount < profileLimit
}
