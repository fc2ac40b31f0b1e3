import { DEFAULT_MAX_CONCURRENT_REQUESTS } from '../../image-models/profile-input'
import type { ImageModelProfileRecord } from '../../schemas/image-model-profile'
import { profileFingerprint } from './profile-fingerprint'
import type { LocalImageJobRecord } from './queue-records'

type EnabledProfile = ImageModelProfileRecord & { enabled: boolean }

export interface DispatchState {
  /** The job of the next queued item. */
  job: LocalImageJobRecord
  profile: EnabledProfile | undefined
  /** The job of each running item, of all users. */
  running: readonly LocalImageJobRecord[]
  capacity: number
  ownerLimit: number
}

/** Decides what to do with the next item. It pauses if its model changed after it was queued. */
export function dispatchDecision(dispatch: DispatchState): 'start' | 'wait' | 'pause' {
  const { job, profile, running, capacity, ownerLimit } = dispatch
  if (running.length >= capacity) return 'wait'
  if (!profile?.enabled || profileFingerprint(profile) !== job.fingerprint) return 'pause'
  const ownerCount = running.filter(({ owner }) => owner === job.owner).length
  const profileCount = running.filter(({ profileId }) => profileId === job.profileId).length
  const profileLimit = profile.maxConcurrentRequests ?? DEFAULT_MAX_CONCURRENT_REQUESTS
  return ownerCount < ownerLimit && profileCount < profileLimit ? 'start' : 'wait'
}
