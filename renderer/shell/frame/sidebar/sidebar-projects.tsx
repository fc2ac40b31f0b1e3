/*
 * Lists the signed-in user's projects with a status line above and a button for further pages
 * below. SidebarProjects reads the user, the project list and the location, works out which
 * project is open and passes the two callbacks unchanged to each row. ProjectListState turns the
 * query states into at most one message.
 */
import { useLocation } from 'react-router'
import { useCurrentUser } from '../../../api/queries/current-user'
import { listedProjects, useProjectList } from '../../../api/queries/project-list'
import { currentProjectId } from './current-project-id'
import { SidebarProjectItem, type SidebarProjectItemProps } from './sidebar-project-item'

type SidebarProjectsProps = Pick<SidebarProjectItemProps, 'onError' | 'onRenameEnd'>

export function SidebarProjects(props: SidebarProjectsProps) {
  const user = useCurrentUser()
  const list = useProjectList(Boolean(user.data))
  const location = useLocation()
  const projects = listedProjects(list.data)
  // The projects are needed too: an address that names a layer document is matched through the
  // project's `layer_document_id`.
  const currentId = currentProjectId(location, projects)

  // Keying rows by project id keeps a row's rename draft with its project when a refetch changes
  // the order.
  return (
    <section className="sidebar-projects" aria-labelledby="sidebar-projects-title">
      <h2 id="sidebar-projects-title">我的项目</h2>
      <ProjectListState user={user} list={list} empty={projects.length === 0} />
      <ul>
        {projects.map((project) => (
          <SidebarProjectItem
            {...props}
            key={project.id}
            project={project}
            current={project.id === currentId}
          />
        ))}
      </ul>
      {list.hasNextPage && (
        <button
          type="button"
          className="sidebar-more"
          disabled={list.isFetchingNextPage}
          onClick={() => list.fetchNextPage()}
        >
          {list.isFetchingNextPage ? '正在加载...' : '显示更多'}
        </button>
      )}
    </section>
  )
}

interface ProjectListStateProps {
  user: ReturnType<typeof useCurrentUser>
  list: ReturnType<typeof useProjectList>
  empty: boolean
}

/**
 * The order of the checks matters: account states come before list states, and "no projects" is
 * reached only once loading and failure are ruled out. The list below renders regardless, so
 * projects already loaded stay visible under a failure message.
 */
function ProjectListState({ user, list, empty }: ProjectListStateProps) {
  if (user.isLoading) return <p>正在读取账号...</p>
  if (!user.data) return <p>登录后显示项目</p>
  if (list.isLoading) return <p>正在加载项目...</p>
  if (list.isError) return <p className="sidebar-projects-failed">项目加载失败</p>
  return empty ? <p>暂无项目</p> : null
}
