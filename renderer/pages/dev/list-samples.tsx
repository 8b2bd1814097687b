/*
 * Shows the kit's lists: records with a search above them, and a tree of permissions. Both samples
 * filter fixed names through the same helper and keep the query apart from the choice, so
 * searching never changes what is chosen.
 */
import { useState } from "react";
import { searchFor } from "../../../shared/searchable.ts";
import {
  Badge,
  Card,
  Finder,
  InlineRecord,
  Leaf,
  Money,
  RecordRow,
  Records,
  Reference,
  SearchField,
  Section,
  Thumb,
  Tree,
  TreeGroup,
} from "../../shell/kit/index.ts";

const sugars = ["Sucre en morceaux 1 kg", "Sucre en poudre 1 kg"];
const matching = (names: readonly string[], query: string) => names.filter((name) => searchFor(query)(name));

export function RecordSamples() {
  const [query, setQuery] = useState("");
  // One choice shared by the search results, the columns and the boxed list, so that picking a
  // name in any of them marks it in the others.
  const [chosen, setChosen] = useState(sugars[0]);
  function choose(name: string) {
    setChosen(name);
    // Emptying the query also puts away the results once a name is picked.
    setQuery("");
  }
  const sugar = (name: string) => (
    <InlineRecord
      key={name}
      start={<Thumb />}
      name={name}
      detail="Stock 7 / seuil 10"
      current={name === chosen}
      onPress={() => choose(name)}
    >
      <Badge tone="warning" plain>
        Bas
      </Badge>
    </InlineRecord>
  );
  // Without a query the results are an empty text, but a query that matches nothing gives an empty
  // array. This lets Finder tell "not searching" from "nothing found".
  return (
    <Card flush heading="Records, Finder">
      <Section>
        <Finder results={query && matching(sugars, query).map(sugar)}>
          <SearchField label="Chercher du sucre" value={query} onValue={setQuery} />
        </Finder>
      </Section>
      <Records look="columns">{sugars.map(sugar)}</Records>
      <Section>
        <Records look="boxed">
          <RecordRow>
            <b>
              <Money cents={566400} currency="XOF" />
            </b>
            <Reference>RT-001-01-20261226-000059</Reference>
            <small>26 déc. 2026, 16:20 · Awa Kossou</small>
          </RecordRow>
          {sugars.map((name) => (
            <InlineRecord key={name} name={name} check={{ checked: name === chosen, onCheck: () => choose(name) }} />
          ))}
        </Records>
      </Section>
    </Card>
  );
}

/**
 * The order matters: the first name is the parent, and TreeSample marks every other one as its
 * child by comparing with it. The first two are also the ones ticked at the start.
 */
const permissions = ["Accéder au reçu", "Modifier le reçu", "Changer le logo"];

export function TreeSample() {
  const [query, setQuery] = useState("");
  // Holds names and not positions, so a permission hidden by the search stays given. Ticking
  // builds a new array, as React needs to notice the change.
  const [given, setGiven] = useState(permissions.slice(0, 2));
  // The count in the heading comes from this filtered list, so it shrinks with the search.
  const shown = matching(permissions, query);
  return (
    <Card flush heading="Tree">
      <Tree search={<SearchField label="Recherche permission" value={query} onValue={setQuery} />}>
        <TreeGroup heading="Paramètres · Reçu" count={`${shown.length} permission(s)`}>
          {shown.map((name) => (
            <Leaf
              key={name}
              label={name}
              detail="settings.receipt"
              mark={<Badge tone="warning">Sensible</Badge>}
              child={name !== permissions[0]}
              checked={given.includes(name)}
              onCheck={(isGiven) => setGiven(isGiven ? [...given, name] : given.filter((other) => other !== name))}
            />
          ))}
        </TreeGroup>
      </Tree>
    </Card>
  );
}
