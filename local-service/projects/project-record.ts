import type { Job } from './job'
import type { Manifest, Project } from './project'

/** A project plus its server-only state. */
export interface ProjectRecord {
  id: string
  ownerId: string
  project: Project
  job: Job | null
  /** The user's brief, from which plans and headlines are derived. */
  brief: string
  briefAssetIds: string[]
  intake: {
    designerChosen: boolean
    questionRounds: number
    questionsSkipped: boolean
    /** Set when the user chose to generate straight from the brief, without proposals. */
    direct: 'ready' | 'manual' | null
  }
  /** The manifest before its last change. */
  previousManifest?: Manifest
}
