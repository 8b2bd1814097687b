import { useRef, useState } from "react";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { service } from "../../../shell/service.ts";
import { closeTouchKeyboardEvent, emitWindowEvent } from "../../../shell/window-events.ts";
import type { NumberedSale, SaleForReturn } from "../records.ts";
import { returnCashierErrorMessage } from "../return-messages.ts";

interface Outcome {
  isSearching: boolean;
  /** Why there is no sale, or why nothing of it can be returned. */
  message: string | null;
  /** The sales with this number, if the cashier has to choose one. */
  choices: readonly NumberedSale[];
}

const nothingFound: Outcome = { isSearching: false, message: null, choices: [] };

/** Looks for the sale on the customer's receipt. `onFound` gets none that a newer search or a reset has overtaken. */
export function useSaleSearch(onFound: (sale: SaleForReturn) => void) {
  const { t } = useI18n();
  const token = useToken();
  const [text, setText] = useState("");
  const [outcome, setOutcome] = useState(nothingFound);
  const turn = useRef(0);

  /** `saleId` tells which sale is meant where several have the number. */
  async function ask(query: string, saleId: string | undefined): Promise<SaleForReturn | Partial<Outcome>> {
    try {
      const found = await service.returns.searchSaleForReturn({ token, input: { query } });
      if (!found) return { message: t("returns.messages.noSale") };
      const { sameNumber: choices, ...sale } = found;
      return choices.length === 0 ? sale : (choices.find((choice) => choice.saleId === saleId) ?? { choices });
    } catch (error) {
      return { message: returnCashierErrorMessage(error, t) };
    }
  }

  function take(sale: SaleForReturn) {
    const message = sale.returnableAmountCents > 0 ? null : t("returns.messages.fullyReturned");
    setOutcome({ ...nothingFound, message });
    onFound(sale);
  }

  async function find(reference: string, saleId?: string) {
    const ownTurn = ++turn.current;
    const query = reference.trim();
    setText(reference);
    if (!query) return setOutcome({ ...nothingFound, message: t("returns.messages.scanReference") });
    setOutcome({ ...nothingFound, isSearching: true });
    const answer = await ask(query, saleId);
    if (ownTurn !== turn.current) return;
    if ("saleId" in answer) return take(answer);
    // The number may have been typed by touch, and the keyboard would cover the sales.
    if (answer.choices) emitWindowEvent(closeTouchKeyboardEvent);
    setOutcome({ ...nothingFound, ...answer });
  }

  function reset() {
    turn.current += 1;
    setText("");
    setOutcome(nothingFound);
  }

  return { text, setText, ...outcome, find, take, reset };
}
