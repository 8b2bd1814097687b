import { useRef, useState } from "react";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { service } from "../../../shell/service.ts";
import type { SaleForReturn } from "../records.ts";
import { returnCashierErrorMessage } from "../return-messages.ts";

interface Outcome {
  isSearching: boolean;
  /** Why there is no sale, or why nothing of it can be returned. */
  message: string | null;
}

/** Looks for the sale on the customer's receipt. `onFound` gets none that a newer search or a reset has overtaken. */
export function useSaleSearch(onFound: (sale: SaleForReturn) => void) {
  const { t } = useI18n();
  const token = useToken();
  const [text, setText] = useState("");
  const [outcome, setOutcome] = useState<Outcome>({ isSearching: false, message: null });
  const turn = useRef(0);

  async function ask(query: string) {
    try {
      const sale = await service.returns.searchSaleForReturn({ token, input: { query } });
      if (!sale) return { sale, message: t("returns.messages.noSale") };
      return { sale, message: sale.returnableAmountCents > 0 ? null : t("returns.messages.fullyReturned") };
    } catch (error) {
      return { sale: null, message: returnCashierErrorMessage(error, t) };
    }
  }

  async function find(reference: string) {
    const ownTurn = ++turn.current;
    const query = reference.trim();
    setText(reference);
    if (!query) return setOutcome({ isSearching: false, message: t("returns.messages.scanReference") });
    setOutcome({ isSearching: true, message: null });
    const { sale, message } = await ask(query);
    if (ownTurn !== turn.current) return;
    setOutcome({ isSearching: false, message });
    if (sale) onFound(sale);
  }

  function reset() {
    turn.current += 1;
    setText("");
    setOutcome({ isSearching: false, message: null });
  }

  return { text, setText, ...outcome, find, reset };
}
