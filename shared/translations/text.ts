export type Text = readonly [french: string, english: string, portuguese: string];
export type TextTree = { readonly [segment: string]: Text | TextTree };

export function isText(node: Text | TextTree): node is Text {
  return Array.isArray(node);
}

/** Every text of the tree with its dotted key. */
export function flatten(tree: TextTree, prefix = ""): [key: string, text: Text][] {
  return Object.entries(tree).flatMap(([segment, node]) =>
    isText(node) ? [[prefix + segment, node]] : flatten(node, `${prefix}${segment}.`),
  );
}

/** Returns the node at a dotted key. Inherited properties and the elements of a text are not followed. */
export function nodeAt(tree: object, key: string): unknown {
  let node: unknown = tree;
  for (const segment of key.split(".")) {
    const isTree = typeof node === "object" && node !== null && !Array.isArray(node);
    if (!isTree || !Object.hasOwn(node as object, segment)) return undefined;
    node = (node as Record<string, unknown>)[segment];
  }
  return node;
}
