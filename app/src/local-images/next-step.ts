import type { ImageModelProfileRecord } from '../host-services'
import { DEFAULT_MAX_CONCURRENT_REQUESTS } from '../image-models/profile-input'
import { profileFingerprint } from './profile-fingerprint'
import type { LocalImageJobRecord } from './queue-records'

type EnabledProfile = ImageModelProfileRecord & { enabled: boolean }

export interface Dispatch {
  /** The job whose item is the next in line. */
  job: LocalImageJobRecord
  profile: EnabledProfile | undefined
  /** The job of each running item, of all users. */
  running: readonly LocalImageJobRecord[]
  capacity: number
  ownerLimit: number
}

/** "pause": the model is not the one that the job was queued for. */
export function nextStep(dispatch: Dispatch): 'start' | 'wait' | 'pause' {
  const { job, profile, running, capacity, ownerLimit } = dispatch
  if (running.length >= capacity) return 'wait'
  if (!profile?.enabled || profileFingerprint(profile) !== job.fingerprint) return 'pause'
  const ofOwner = running.filter(({ owner }) => owner === job.owner).length
  const ofProfile = running.filter(({ profileId }) => profileId === job.profileId).length
  const profileLimit = profile.maxConcurrentRequests ?? DEFAULT_MAX_CONCURRENT_REQUESTS
  return ofOwner < ownerLimit && ofProfile < profileLimit ? 'start' : 'wait'
}
