/** One commission as the service keeps it. */
export interface ProjectRecord {
  id: string
  ownerId: string
  name: string
  status: string
  createdAt: string
  updatedAt: string
}
