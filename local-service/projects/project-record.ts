import type { Job } from './job'
import type { Manifest, Project } from './project'

/** A commission with what its clients never see. */
export interface ProjectRecord {
  id: string
  ownerId: string
  project: Project
  job: Job | null
  /** The user's own words, from which plans and headlines are made. */
  brief: string
  briefAssetIds: string[]
  intake: {
    designerChosen: boolean
    questionRounds: number
    questionsSkipped: boolean
    /** The user wants images from their own words, without proposals. */
    direct: 'ready' | 'manual' | null
  }
  /** The manifest before its last change. */
  earlierManifest?: Manifest
}
