/** The entries of the shared cache that belong to one project. */
export const runtimeKey = (projectId: string) => ['desktop-workflow-runtime', projectId]
export const projectAssetsKey = (projectId: string) => ['desktop-project-assets', projectId]
export const localJobsKey = (projectId: string) => ['desktop-image-jobs', projectId]
export const localImagesKey = (projectId: string) => ['desktop-local-generations', projectId]

export const LOCAL_SUBMISSION_KEY = ['desktop-local-generation']
