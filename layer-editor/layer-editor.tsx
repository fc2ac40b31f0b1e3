/*
 * Renders the editor page: navigation buttons, the list of layers with a visibility button each,
 * and the picture. It holds no state. A click only reports the layer's id through `onToggle`, so
 * the icon and label change once the owner renders again with new `nodes`. The image depends on
 * `pictureUrl` alone.
 */
import { Eye, EyeOff } from 'lucide-react'
import type { LayerNode } from '../contract/layer-document'
import type { LayerEditorMountOptions } from '../contract/layer-editor'
import { Button } from '../renderer/ui/button'
import { IconButton } from '../renderer/ui/icon-button'
import './layer-editor.css'

interface LayerEditorProps extends LayerEditorMountOptions {
  pictureUrl: string
  nodes: readonly LayerNode[]
  onToggle: (id: string) => void
}

export function LayerEditor({ document, pictureUrl, nodes, onToggle, ...page }: LayerEditorProps) {
  // A project of layer work has no other page.
  const projectId = document.project_kind === 'designer' && document.project_id
  // `projectId` is false for any project kind but 'designer', and then the button back to the
  // project is left out.
  return (
    <div className="layer-editor">
      <header>
        <Button variant="plain" onClick={page.onNavigateWorkspace}>
          工作空间
        </Button>
        {projectId && (
          <Button variant="plain" onClick={() => page.onNavigateProject(projectId)}>
            返回项目
          </Button>
        )}
      </header>
      <aside>
        <h2>图层</h2>
        <ul>
          {nodes.map(({ id, name, visible }) => (
            <li key={id}>
              {name}
              <IconButton
                icon={visible ? Eye : EyeOff}
                label={`${visible ? '隐藏' : '显示'}“${name}”`}
                onClick={() => onToggle(id)}
              />
            </li>
          ))}
        </ul>
      </aside>
      <div className="layer-editor-canvas">
        <img src={pictureUrl} alt="原图" />
      </div>
    </div>
  )
}
