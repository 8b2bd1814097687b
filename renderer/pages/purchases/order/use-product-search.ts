/*
 * Keeps the typed text and the key of the pointed result, and derives the results and the
 * highlight from them on each render. The service is asked after a rest in typing, whereas find
 * asks at once for callers that cannot wait.
 */
import { useState } from "react";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useReportedError } from "../../../shell/hooks/use-failure.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { service } from "../../../shell/service.ts";
import { choicesMeant, flattenProductChoices, type ProductChoice, rankProductChoices } from "./product-choices.ts";

const typingRestMs = 160;

/** The results for what is typed, and which of them Enter would take. */
export function useProductSearch(choices: readonly ProductChoice[], report: (error: unknown) => void) {
  const token = useToken();
  const [text, setText] = useState("");
  const [pointedKey, setPointedKey] = useState<string | null>(null);
  const term = text.trim();

  const find = async (query: string) =>
    rankProductChoices(flattenProductChoices(await service.products.list({ token, query, activeOnly: true })), query);
  // The term travels with its results, so that a late answer can be told from a current one. A
  // single character is sent without delay.
  const { data, error, isLoading } = useLatest(
    term ? async () => ({ term, results: await find(term) }) : null,
    [token, term],
    {
      delayMs: term.length > 1 ? typingRestMs : 0,
    },
  );
  useReportedError(error, report);

  const results = (term && data?.results) || rankProductChoices(choices, "");
  // Nothing is added for an empty text, nor the best result of an earlier one for a code that was just scanned.
  const isAnswered = term !== "" && data?.term === term;
  const meant = isAnswered ? choicesMeant(results, term) : [];
  // Several articles with the same code leave nothing highlighted.
  const best = meant.length === 1 ? meant[0] : undefined;
  // A pointed key that is no longer among the results gives way to the best one.
  const highlighted = results.find(({ key }) => key === pointedKey) ?? best;

  return {
    text,
    results,
    highlighted,
    isSearching: isLoading,
    find,
    type(next: string) {
      setText(next);
      setPointedKey(null);
    },
    point: ({ key }: ProductChoice) => setPointedKey(key),
    move(step: 1 | -1) {
      // Without a highlight either direction starts at the first result. Past either end the
      // highlight stays.
      const index = highlighted ? results.indexOf(highlighted) + step : 0;
      setPointedKey((results[index] ?? highlighted)?.key ?? null);
    },
  };
}
