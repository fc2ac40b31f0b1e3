// The next two keys are prefixes that match the queries of every project.
export const LOCAL_JOBS_KEY = ['desktop-image-jobs']
export const LOCAL_IMAGES_KEY = ['desktop-local-generations']

export const projectKey = (projectId: string) => ['desktop-project', projectId]
export const runtimeKey = (projectId: string) => ['desktop-workflow-runtime', projectId]
export const projectAssetsKey = (projectId: string) => ['desktop-project-assets', projectId]
export const localJobsKey = (projectId: string) => [...LOCAL_JOBS_KEY, projectId]
export const localImagesKey = (projectId: string) => [...LOCAL_IMAGES_KEY, projectId]

/** The key of the mutations that submit local image jobs. */
export const LOCAL_SUBMISSION_KEY = ['desktop-local-generation']
