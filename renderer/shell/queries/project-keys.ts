// The entries of the shared cache that belong to projects: first those of all, then those of one.
export const LOCAL_JOBS_KEY = ['desktop-image-jobs']
export const LOCAL_IMAGES_KEY = ['desktop-local-generations']

export const projectKey = (projectId: string) => ['desktop-project', projectId]
export const runtimeKey = (projectId: string) => ['desktop-workflow-runtime', projectId]
export const projectAssetsKey = (projectId: string) => ['desktop-project-assets', projectId]
export const localJobsKey = (projectId: string) => [...LOCAL_JOBS_KEY, projectId]
export const localImagesKey = (projectId: string) => [...LOCAL_IMAGES_KEY, projectId]

/** Of the mutations that hand images to the host. */
export const LOCAL_SUBMISSION_KEY = ['desktop-local-generation']
