import { isActive } from '../projects/job'
import { saveRecords } from '../records/records'
import type { ServiceContext } from '../records/service-context'
import { stepWorkflow } from './steps'

const STEP_MS = 2000

/** Advances every active job every two seconds. Returns a function that stops it. */
export function startAutoAdvance(context: ServiceContext): () => void {
  const timer = setInterval(() => {
    for (const record of context.records.projects.all()) {
      if (isActive(record.job)) stepWorkflow(context, record)
    }
    saveRecords(context.records)
  }, STEP_MS)
  return () => clearInterval(timer)
}
