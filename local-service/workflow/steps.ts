/*
 * Runs each workflow as a small state machine whose state is the job's status and node. One call
 * to stepWorkflow looks up a step in a table, runs it and stores the record; the step changes the
 * job so that a later call finds the next step. Small builder functions combine steps for the
 * table. The intake may pause for the user, and resuming it leads back to the parsing step, which
 * decides afresh what is still open.
 */
import { evaluateRouting } from '../designers/routing'
import { HttpError } from '../http/http-error'
import { isActive, type Job, type WorkflowName } from '../projects/job'
import type { ProjectRecord } from '../projects/project-record'
import type { ServiceContext } from '../records/service-context'
import { serviceTime } from '../records/service-time'
import { askQuestions } from './ask-questions'
import { deliverImages, makeNextImage } from './make-images'
import { proposeDirections } from './propose-directions'

type Step = (context: ServiceContext, record: ProjectRecord, job: Job) => void

/** Each workflow's steps, keyed by the job's current node. */
const STEPS: Record<WorkflowName, Record<string, Step>> = {
  project_intake_v2: {
    queued: goTo('parse_brief'),
    parse_brief: askOrContinue,
    direction_generate_llm: sequence(proposeDirections, succeed),
  },
  generation_v2: {
    queued: goTo('generate_images'),
    generate_images: sequence(makeNextImage, whenAllGenerated(goTo('deliver'))),
    deliver: deliverImages,
  },
  revision_v2: {
    queued: goTo('revise'),
    revise: sequence(makeNextImage, whenAllGenerated(deliverImages)),
  },
  prompt_regeneration_v2: {
    queued: goTo('generate_images'),
    generate_images: sequence(makeNextImage, whenAllGenerated(deliverImages)),
  },
}

/** Advances the project's job by one step. */
export function stepWorkflow(context: ServiceContext, record: ProjectRecord): void {
  const { job } = record
  if (!isActive(job)) {
    throw new HttpError(409, 'NOTHING_TO_STEP', `Project ${record.id} has no running job.`)
  }
  // The status is looked at before the node, because a retried job is queued but still holds the
  // node where it stopped.
  STEPS[job.workflow][job.status === 'queued' ? 'queued' : job.node]!(context, record, job)
  record.project.updated_at = serviceTime(context.now())
  context.records.projects.put(record)
}

/**
 * A function declaration, like sequence and whenAllGenerated, because the table above calls it
 * while the module loads; a const arrow function would not be ready yet.
 */
function goTo(node: string): Step {
  return (_context, _record, job) => {
    job.status = 'running'
    job.node = node
  }
}

function sequence(...steps: Step[]): Step {
  return (...work) => {
    for (const step of steps) step(...work)
  }
}

/**
 * Until the last image the node stays the same, and the next call makes another image. A
 * generation of 4 images takes 6 calls: the start, 4 images and the delivery. Revision and
 * regeneration deliver in the same call as the last image.
 */
function whenAllGenerated(step: Step): Step {
  return (context, record, job) => {
    if (job.finishedImages === job.images.length) step(context, record, job)
  }
}

function succeed(_context: ServiceContext, _record: ProjectRecord, job: Job): void {
  job.status = 'succeeded'
}

/** The user may have to choose a designer or answer questions before there are proposals. */
function askOrContinue(context: ServiceContext, record: ProjectRecord, job: Job): void {
  const { routing, questions } = context.settings
  const { designerChosen, questionRounds, questionsSkipped, direct } = record.intake
  // Undefined once the rounds in the settings are used up: with two entries, a count of 2 finds
  // none and the intake moves on.
  const questionForm = questions[questionRounds]

  // The designer comes first; chooseDesigner then sets designerChosen, so the next pass can reach
  // the questions.
  if (routing && !designerChosen) {
    // Kept on the job, since chooseDesigner compares the user's token with the one in this result.
    job.routing = evaluateRouting(context.designers, routing)
    wait(job, 'designer_selection')
  } else if (questionForm && !questionsSkipped && !direct) {
    askQuestions(context, record, questionForm)
    wait(job, 'clarification')
  } else {
    job.node = 'direction_generate_llm'
  }
}

function wait(job: Job, reason: NonNullable<Job['waitReason']>): void {
  job.status = 'waiting_input'
  job.waitReason = reason
  job.node = reason === 'clarification' ? 'ask_clarification' : 'designer_selection'
}
