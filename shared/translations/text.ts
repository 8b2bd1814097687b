export type Text = readonly [french: string, english: string, portuguese: string];
export type TextTree = { readonly [segment: string]: Text | TextTree };

export function isText(node: Text | TextTree): node is Text {
  return Array.isArray(node);
}
