/*
 * Turns one submission into a queue record with an item per unit of work. The fingerprint is taken
 * at submission, so that dispatch can later tell whether the model has changed.
 */
import { randomUUID } from 'node:crypto'
import type { LocalImageKind, LocalImageRequest } from '../../../../contract/local-images'
import type { ImageModelProfileRecord } from '../../schemas/image-model-profile'
import { itemInputs } from './item-inputs'
import { profileFingerprint } from './profile-fingerprint'
import { type LocalImageActor, type LocalImageJobRecord, ownerKey } from './queue-records'

export interface JobSubmission {
  request: LocalImageRequest
  kind: LocalImageKind
  actor: LocalImageActor
  profile: ImageModelProfileRecord
  createdAt: string
  /**
   * Must return a greater number on each call, since items are dispatched in this order.
   */
  nextSequence(): number
}

/**
 * Throws if a generation has no prompts, before any sequence number is drawn. A single item keeps
 * the request's planIndex, or gets 1.
 */
export function createJob(submission: JobSubmission): LocalImageJobRecord {
  const { request, kind, actor, profile, createdAt } = submission
  return {
    id: randomUUID(),
    owner: ownerKey(actor),
    apiOrigin: actor.apiOrigin,
    userId: actor.userId,
    projectId: request.projectId,
    profileId: profile.id,
    fingerprint: profileFingerprint(profile),
    kind,
    createdAt,
    timesLogged: 0,
    items: itemInputs(request, profile.id, kind).map((input, index) => ({
      id: randomUUID(),
      sequence: submission.nextSequence(),
      planIndex: input.planIndex ?? index + 1,
      status: 'queued',
      input,
      results: [],
    })),
  }
}
