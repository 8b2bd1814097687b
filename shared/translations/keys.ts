import type { Text } from "./text.ts";
import type { texts } from "./texts/index.ts";

type Texts = typeof texts;
type TextWithPlaceholder = readonly [`${string}{${string}`, ...unknown[]];

type KeysOf<Tree, Excluded = never> = {
  [Segment in keyof Tree & string]: Tree[Segment] extends Text
    ? Tree[Segment] extends Excluded
      ? never
      : Segment
    : `${Segment}.${KeysOf<Tree[Segment], Excluded>}`;
}[keyof Tree & string];

type GroupsOf<Tree> = {
  [Segment in keyof Tree & string]: Tree[Segment] extends Text
    ? never
    : Segment | `${Segment}.${GroupsOf<Tree[Segment]>}`;
}[keyof Tree & string];

/** Every key that has a text, such as "common.actions.save". */
export type TranslationKey = KeysOf<Texts>;
/** The keys of texts without parameters: the type for tables of labels. */
export type LabelKey = KeysOf<Texts, TextWithPlaceholder>;
/** Every key prefix that groups texts, such as "common.actions". */
export type TextGroup = GroupsOf<Texts>;
/** A key that ends in a stored value; `storedKey` makes it. */
export type StoredKey = string & { readonly endsInStoredValue: true };

type NodeAt<Tree, Key extends string> = Key extends `${infer Head}.${infer Rest}`
  ? Head extends keyof Tree
    ? NodeAt<Tree[Head], Rest>
    : never
  : Key extends keyof Tree
    ? Tree[Key]
    : never;
type PlaceholdersOf<Content> = Content extends `${string}{${infer Name}}${infer Rest}`
  ? Name | PlaceholdersOf<Rest>
  : never;
type PlaceholdersAt<Key extends string> =
  NodeAt<Texts, Key> extends readonly [infer French, ...unknown[]] ? PlaceholdersOf<French> : never;

export type ParameterValues = { readonly [name: string]: string | number | null | undefined };

/** What follows the key in a call: nothing, or exactly the parameters that its text names. */
export type ParametersOf<Key extends TranslationKey | StoredKey> = [Key] extends [StoredKey]
  ? [parameters?: ParameterValues]
  : [Key] extends [LabelKey]
    ? []
    : [parameters: { readonly [Name in PlaceholdersAt<Key>]: string | number }];
