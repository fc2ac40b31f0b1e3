/*
 * Builds a small component document for tests on top of the plain editor fixture. The icons come
 * first, because the set's "Icon" property and the instance inside each button refer to the star.
 * The buttons follow, and last the instance of the small one, placed directly on the page.
 */
import type { ComponentPropertyType } from '../../document/records/component-fields'
import type { SceneNode } from '../../document/records/scene-node'
import { editorFixture } from './editor-fixture'

const property = (id: string, type: ComponentPropertyType, defaultValue: string) => ({
  id,
  name: id,
  type,
  defaultValue,
})

/**
 * A set of two buttons with the properties "Size", "Label", "Badge" and "Icon", an instance of the
 * small one, and two icon components.
 */
export function componentFixture() {
  const fixture = editorFixture()
  const { graph, page, add } = fixture
  const addIcon = (name: string) => {
    const icon = add('COMPONENT', { name, componentKey: `${name}-key` })
    add('VECTOR', { name: `${name} outline` }, icon)
    return icon
  }
  const [star, heart] = [addIcon('star'), addIcon('heart')]
  const set = add('COMPONENT_SET', {
    x: 500,
    componentPropertyDefinitions: [
      property('Size', 'VARIANT', 'Large'),
      property('Label', 'TEXT', 'OK'),
      property('Badge', 'BOOLEAN', 'true'),
      property('Icon', 'INSTANCE_SWAP', star.id),
    ],
  })
  // `Size` doubles as the layer name and the variant value, so its capital matches the property
  // id.
  const addButton = (Size: string, y: number, width: number) => {
    const button = add(
      'COMPONENT',
      { name: Size, y, width, componentPropertyValues: { Size } },
      set,
    )
    // The label sits one level deeper than the badge and the icon, so tests also meet a nested
    // layer.
    const content = add('FRAME', {}, button)
    add(
      'TEXT',
      {
        name: 'label',
        text: 'OK',
        componentPropertyReferences: [{ propertyId: 'Label', field: 'TEXT' }],
      },
      content,
    )
    add(
      'ELLIPSE',
      { name: 'badge', componentPropertyReferences: [{ propertyId: 'Badge', field: 'VISIBLE' }] },
      button,
    )
    // Each button holds an instance of its own, which the "Icon" property can swap.
    graph.createInstance(star.id, button.id, {
      componentPropertyReferences: [{ propertyId: 'Icon', field: 'INSTANCE_SWAP' }],
    })
    return button
  }
  const [large, small] = [addButton('Large', 200, 160), addButton('Small', 0, 80)]
  const instance = graph.createInstance(small.id, page.id)!
  // Finds the first layer of that name in the root's tree, and throws if there is none. Names
  // repeat across the buttons, so pass the button or instance that is meant as the root.
  const findLayer = (root: SceneNode, name: string) =>
    graph.flattenTree(root.id).find(({ node }) => node.name === name)!.node
  return { ...fixture, findLayer, set, small, large, star, heart, instance }
}
