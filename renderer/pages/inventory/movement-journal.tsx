/*
 * Shows one page of stock movements as a table with a pager, or a refusal to users without the
 * read right. The parent owns the data, the page number and the selection: this component turns an
 * answer into rows and reports clicks back as target keys and page changes. The columns are
 * rebuilt with the current translation function, and the product column takes over the values of
 * the date and reference columns when the table drops them for lack of width.
 */
import type { Ref } from "react";
import { targetKey } from "../../../shared/catalog/stock-target-key.ts";
import type { Translate } from "../../../shared/translations/index.ts";
import { useAuth } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { dateTime, signedQuantity } from "../../shell/format.ts";
import { Badge, Card, type Column, DataTable, NotAllowed, Pager, Reference } from "../../shell/kit/index.ts";
import type { ReplyOf } from "../../shell/service.ts";
import { storedWords } from "../../shell/stored-words.ts";
import type { StockMovement } from "../catalog/records.ts";
import { movementKind, movementPageSize, movementReference, movementTypeLabel } from "./movements.ts";

interface MovementJournalProps {
  ref: Ref<HTMLElement>;
  /** Null until an answer has come. */
  journal: ReplyOf<"stock:getMovements"> | null;
  isLoading: boolean;
  /**
   * Compared with the key computed from each movement, so rows of the same target are highlighted
   * together.
   */
  selectedKey: string;
  onSelect: (targetKey: string) => void;
  onPage: (page: number) => void;
}

const noAnswer = { items: [], page: 1, pageSize: movementPageSize, total: 0 };

export function MovementJournal({ ref, journal, isLoading, selectedKey, onSelect, onPage }: MovementJournalProps) {
  const { t } = useI18n();
  const mayRead = useAuth().can("stock.movements.read");
  // Splits the answer in two: the items feed the table, and what remains goes to the pager as it
  // is.
  const { items, ...paging } = journal ?? noAnswer;
  // Fills the empty table while there is no answer: a loading text during a request, a dash
  // otherwise. The "empty" text is kept for an answer that holds no rows.
  const withoutAnswer = isLoading ? t("inventory.journal.loading") : "—";
  return (
    <Card
      ref={ref}
      flush
      eyebrow={t("inventory.journal.eyebrow")}
      heading={t("inventory.journal.title")}
      description={t("inventory.journal.description")}
      actions={journal && <Badge>{t("inventory.movement.count", { count: journal.total })}</Badge>}
    >
      {mayRead ? (
        <>
          <DataTable
            dense
            label={t("inventory.journal.title")}
            columns={movementColumns(t)}
            rows={items}
            empty={journal ? t("inventory.journal.empty") : withoutAnswer}
            getRowKey={({ id }) => id}
            isRowSelected={(movement) => targetKey(movement) === selectedKey}
            onRowClick={(movement) => onSelect(targetKey(movement))}
          />
          <Pager {...paging} busy={isLoading} onPage={onPage} />
        </>
      ) : (
        <NotAllowed />
      )}
    </Card>
  );
}

/** The variant, followed in a narrow table by the values of the dropped columns. */
function movementDetail(movement: StockMovement, droppedKeys: readonly string[]) {
  const { createdAt, variantName, reason } = movement;
  // The names tested here must stay equal to the column keys below, or a dropped value vanishes
  // from the row.
  const date = droppedKeys.includes("date") ? [dateTime(createdAt)] : [];
  const cause = droppedKeys.includes("reference") ? [storedWords(reason), movementReference(movement)] : [];
  // Missing parts leave no stray separator: "Blue", "Broken" and "B7" give "Blue · Broken · B7",
  // and a null variant leaves "Broken · B7".
  return [variantName, ...date, ...cause].filter(Boolean).join(" · ");
}

/**
 * Must cover what `movementKind` can return; types it doesn't know arrive here as "adjustment".
 */
const tones = { in: "success", out: "neutral", return: "info", adjustment: "warning" } as const;

const movementColumns = (t: Translate): Column<StockMovement>[] => [
  {
    key: "date",
    header: t("inventory.columns.date"),
    dispensable: "late",
    maxWidthPx: 210,
    render: ({ createdAt }) => dateTime(createdAt),
    below: { header: t("inventory.columns.user"), render: ({ userName }) => userName },
  },
  {
    key: "product",
    header: t("inventory.columns.product"),
    kind: "name",
    render: ({ productName }) => <b title={productName}>{productName}</b>,
    below: {
      // An empty detail means no variant and nothing dropped, so the main product label stands in.
      render: (movement, droppedKeys) => movementDetail(movement, droppedKeys) || t("inventory.journal.mainProduct"),
    },
  },
  {
    key: "type",
    header: t("inventory.columns.type"),
    render: ({ type }) => (
      <Badge tone={tones[movementKind(type)]} plain={type === "OUT"}>
        {movementTypeLabel(type, t)}
      </Badge>
    ),
  },
  {
    key: "quantity",
    header: t("inventory.columns.quantity"),
    kind: "number",
    // Zero is marked as good too, since only negative quantities lose the class.
    render: ({ quantity }) => <b className={quantity >= 0 ? "good" : undefined}>{signedQuantity(quantity)}</b>,
  },
  {
    key: "before",
    header: t("inventory.columns.before"),
    kind: "number",
    dispensable: "early",
    // A stock of 0 is shown as 0; the dash is for null alone.
    render: ({ previousStock }) => <span className="soft">{previousStock ?? "—"}</span>,
  },
  { key: "after", header: t("inventory.columns.after"), kind: "number", render: ({ newStock }) => newStock ?? "—" },
  {
    key: "reference",
    header: t("inventory.columns.reference"),
    dispensable: true,
    maxWidthPx: 168,
    render: (movement) => {
      // Null for an opening stock, which then shows a dash with its reason below.
      const reference = movementReference(movement);
      return reference ? <Reference>{reference}</Reference> : "—";
    },
    below: { render: ({ reason }) => storedWords(reason) },
  },
];
