import type { ServiceContext } from '../records/service-context'
import { serviceTime } from '../records/service-time'
import { publicJob } from './job'
import type { ProjectRecord } from './project-record'

/** The project as the service's clients see it. */
export function publicProject({ project }: ProjectRecord, { designers }: ServiceContext) {
  return { ...project, designer: designers.find(({ id }) => id === project.designer_id) ?? null }
}

/** A project with its current job: the response of every workflow endpoint. */
export function runtimeOf(record: ProjectRecord, context: ServiceContext) {
  const time = context.now()
  return {
    project: publicProject(record, context),
    job: record.job && publicJob(record.job, time),
    server_time: serviceTime(time),
  }
}

export type Runtime = ReturnType<typeof runtimeOf>
