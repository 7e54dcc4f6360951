export interface BinaryNode {
  value?: unknown
  data?: unknown
  left?: this
  right?: this
}

type Callbacks<Node> = ((node: Node) => void)[] | null

/**
 * Walks a tree from left to right. The callbacks are called before the left subtree, between the two, and after the right one.
 * A root without `value` and `data` is no tree.
 */
export function inOrder<Node extends BinaryNode>(
  tree: Node | null | undefined,
  callbacksLeft?: Callbacks<Node>,
  callbacksRoot?: Callbacks<Node>,
  callbacksRight?: Callbacks<Node>,
): void {
  if (tree?.value === undefined && tree?.data === undefined) return
  const call = (callbacks: Callbacks<Node> | undefined, node: Node) => {
    if (Array.isArray(callbacks)) for (const callback of callbacks) callback(node)
  }
  const walk = (node: Node): void => {
    call(callbacksLeft, node)
    if (node.left) walk(node.left as Node)
    call(callbacksRoot, node)
    if (node.right) walk(node.right as Node)
    call(callbacksRight, node)
  }
  walk(tree as Node)
}
