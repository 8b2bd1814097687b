/*
 * Tries useLatest against a slow search made of a timer and a fixed list. Typing changes the
 * query, which starts a new search, and the badge, the error line and the output all read from the
 * one result.
 */
import { useState } from "react";
import { searchFor } from "../../../shared/searchable.ts";
import { useLatest } from "../../shell/hooks/use-latest.ts";
import { Badge, Button, Card, ErrorLine, SearchField } from "../../shell/kit/index.ts";

const products = ["Riz parfumé 5 kg", "Riz brisé 1 kg", "Huile végétale 1 L"];

/** Short searches take longest, so that a late answer would be seen. */
async function search(query: string): Promise<string[]> {
  // One letter waits 700 ms and three wait 300 ms, so a longer query overtakes a shorter one. From
  // five letters on the delay is negative, which a timer treats as none.
  await new Promise((resolve) => setTimeout(resolve, 900 - 200 * query.length));
  // Typing "non" is the way to see a failure.
  if (query === "non") throw new Error("Le service n’a pas répondu.");
  return products.filter((name) => searchFor(query)(name));
}

export function LatestSample() {
  const [query, setQuery] = useState("");
  // An empty query passes null in place of a loader, so there is nothing to search for.
  const found = useLatest(query ? () => search(query) : null, [query], { delayMs: 40 });
  return (
    <Card heading="useLatest" description="Seule la dernière réponse compte.">
      <div className="row">
        <SearchField label="Recherche lente" value={query} onValue={setQuery} />
        <Badge tone={found.isLoading ? "info" : "neutral"}>{found.isLoading ? "Chargement" : "Prêt"}</Badge>
        <Button type="button" variant="secondary" onClick={found.reload}>
          Réessayer
        </Button>
      </div>
      {found.error instanceof Error && <ErrorLine>{found.error.message}</ErrorLine>}
      <output data-testid="found">{found.data?.join(", ")}</output>
    </Card>
  );
}
