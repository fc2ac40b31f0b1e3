import type { Route } from '../http/route'
import type { Records } from '../records/records'

export function projectRoutes(records: Records): Route[] {
  return [
    {
      method: 'GET',
      pattern: '/api/projects',
      handle({ userId, query }) {
        const page = Math.max(1, Number(query.get('page')) || 1)
        const pageSize = Math.min(100, Math.max(1, Number(query.get('page_size')) || 10))
        const own = records.projects
          .all()
          .filter((project) => project.ownerId === userId)
          .sort((a, b) => b.updatedAt.localeCompare(a.updatedAt))
        return {
          data: {
            items: own.slice((page - 1) * pageSize, page * pageSize),
            page,
            page_size: pageSize,
            total: own.length,
            total_pages: Math.ceil(own.length / pageSize),
          },
        }
      },
    },
  ]
}
