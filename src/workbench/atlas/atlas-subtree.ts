import type { AtlasNode } from "./atlas-types.ts";

interface Subtree {
  /** The node and all below it. */
  subtreeIds: ReadonlySet<string>;
  /** All above it. */
  ancestorIds: ReadonlySet<string>;
}

/** Where a node lies in the tree; two empty sets for none, or one that isn't there. */
export function collectSubtreeIds(roots: readonly AtlasNode[], nodeId?: string | null): Subtree {
  const path = findAtlasPath(roots, nodeId);
  const node = path.at(-1);
  return {
    subtreeIds: new Set(node ? branchOf(node).map(({ id }) => id) : []),
    ancestorIds: new Set(path.slice(0, -1).map(({ id }) => id)),
  };
}

/** From its root down to the first node with the id; empty when there is none. */
export function findAtlasPath(nodes: readonly AtlasNode[], nodeId?: string | null): AtlasNode[] {
  if (!nodeId) return [];
  for (const node of nodes) {
    if (node.id === nodeId) return [node];
    const path = findAtlasPath(node.children, nodeId);
    if (path.length > 0) return [node, ...path];
  }
  return [];
}

/** What a whole branch holds; a file that several of its places have counts once. */
export function summarizeSubtree(node: AtlasNode): { files: string[]; descendantCount: number } {
  const branch = branchOf(node);
  return { files: [...new Set(branch.flatMap(({ files }) => files))], descendantCount: branch.length - 1 };
}

function branchOf(node: AtlasNode): AtlasNode[] {
  return [node, ...node.children.flatMap(branchOf)];
}
