/*
 * Shows one purchase order in full: its state and totals, its dates, its invoice details and its
 * lines. The figures for ordered, received and remaining goods come from the purchase rules, and
 * Line applies the same idea to a single article. The footer offers receiving and cancelling
 * through the same OrderActions as the list, so both places agree on what is allowed.
 */
import { PackageCheck, ShoppingBasket } from "lucide-react";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { dateTime } from "../../shell/format.ts";
import {
  Badge,
  Button,
  Card,
  EmptyState,
  Fact,
  Facts,
  RecordRow,
  Records,
  ScrollArea,
  Section,
  StatusBadge,
} from "../../shell/kit/index.ts";
import { Cost } from "./cost.tsx";
import type { OrderActions } from "./purchase-list.tsx";
import {
  orderedQuantity,
  type Purchase,
  type PurchaseLine,
  receivedQuantity,
  remainingPurchaseQuantity,
  remainingQuantity,
} from "./purchase-rules.ts";

/**
 * An undefined purchase is a normal state, shown as a hint that none is selected. Everything after
 * that check can rely on an order.
 */
export function PurchasePanel({ purchase, actions }: { purchase: Purchase | undefined; actions: OrderActions }) {
  const { t } = useI18n();
  // Used as the visible eyebrow in both states, and as the accessible name of the panel when an
  // order is shown.
  const title = t("purchases.detail.title");
  if (!purchase) {
    return (
      <Card>
        <Section eyebrow={title}>
          <EmptyState icon={ShoppingBasket} title={t("purchases.detail.noneTitle")}>
            {t("purchases.detail.noneDescription")}
          </EmptyState>
        </Section>
      </Card>
    );
  }
  // Both are optional. The block for them appears if at least one has text, and an empty string
  // counts as missing just like null.
  const { invoiceReference, note } = purchase;
  // Asked once per render, because the answers decide both whether there is a footer at all and
  // which buttons it holds.
  const [canReceive, canCancel] = [actions.canReceive(purchase), actions.canCancel(purchase)];
  // The footer sits outside the scroll area, so the buttons stay in reach however many lines the
  // order has. The scroll area is told the order's id, which changes with the selection.
  return (
    <Card as="aside" aria-label={title}>
      <ScrollArea shown={purchase.id}>
        <Section eyebrow={title} actions={<StatusBadge of="purchase" status={purchase.status} />}>
          <div>
            <h2>{purchase.reference}</h2>
            <p className="small soft">{purchase.supplierName ?? "-"}</p>
          </div>
          <Facts across={3} wraps>
            <Fact double label={t("purchases.detail.total")}>
              <Cost cents={purchase.subtotalCents} />
            </Fact>
            <Fact label={t("purchases.detail.lines")}>{purchase.items.length}</Fact>
            <Fact label={t("purchases.detail.ordered")}>{orderedQuantity(purchase)}</Fact>
            <Fact label={t("purchases.detail.received")}>{receivedQuantity(purchase)}</Fact>
            <Fact label={t("purchases.detail.remaining")}>{remainingPurchaseQuantity(purchase)}</Fact>
          </Facts>
          <Facts look="quiet" close>
            <Fact label={t("purchases.detail.created")}>{dateTime(purchase.createdAt)}</Fact>
            <Fact label={t("purchases.detail.reception")}>{dateTime(purchase.receivedAt)}</Fact>
            <Fact label={t("purchases.detail.cancellation")}>{dateTime(purchase.cancelledAt)}</Fact>
          </Facts>
          {(invoiceReference || note) && (
            <Facts look="quiet" across={1}>
              {invoiceReference && <Fact label={t("purchases.detail.invoiceReference")}>{invoiceReference}</Fact>}
              {note && (
                <Fact label={t("purchases.detail.invoiceNote")}>
                  <span className="lines-kept">{note}</span>
                </Fact>
              )}
            </Facts>
          )}
        </Section>
        <Records aria-label={t("purchases.detail.lines")}>
          {purchase.items.map((line) => (
            <Line key={line.id} line={line} />
          ))}
        </Records>
      </ScrollArea>
      {(canReceive || canCancel) && (
        <Section as="footer">
          <div className="row">
            {canCancel && (
              <Button variant="danger" size="sm" onClick={() => actions.onCancel(purchase)}>
                {t("common.actions.cancel")}
              </Button>
            )}
            {canReceive && (
              <Button className="grow" icon={PackageCheck} onClick={() => actions.onReceive(purchase)}>
                {t("purchases.detail.receiveStock")}
              </Button>
            )}
          </div>
        </Section>
      )}
    </Card>
  );
}

/**
 * Shows the name, codes and costs recorded on the order line itself, without looking up the
 * product. The SKU is preferred, then the barcode, then a dash.
 */
function Line({ line }: { line: PurchaseLine }) {
  const { t } = useI18n();
  // Decides the colour of the badge as well as its number. With 5 ordered and 2 received, 3 remain
  // and the badge warns. With 10 of 10 received, 0 remain and it shows success.
  const remaining = remainingQuantity(line);
  return (
    <RecordRow>
      <div className="row">
        <b className="grow">{line.productName}</b>
        <b>
          <Cost cents={line.lineTotalCents} />
        </b>
      </div>
      <small>
        {line.sku ?? line.barcode ?? "-"} · {t("purchases.lines.purchasePrice")} <Cost cents={line.unitCostCents} />
      </small>
      <div className="row">
        <small className="grow">
          {t("purchases.detail.ordered")} {line.quantityOrdered} · {t("purchases.detail.received")}{" "}
          {line.quantityReceived}
        </small>
        <Badge tone={remaining > 0 ? "warning" : "success"}>{`${t("purchases.detail.remaining")} ${remaining}`}</Badge>
      </div>
    </RecordRow>
  );
}
