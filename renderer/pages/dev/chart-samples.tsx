/*
 * Feeds fixed rows to the kit's charts, with a column of Signals beside them. One helper builds
 * the common part of a row, and each list spreads it and adds what its chart needs. Nothing is
 * computed from the rows, so figures that belong together must be changed together.
 */
import { type BarRow, Bars, Card, Money, Ranking, RingChart, Signal, Signals } from "../../shell/kit/index.ts";

/**
 * The label doubles as the key, so labels must be unique within one list. The bare number travels
 * beside the finished Money element.
 */
const row = (label: string, cents: number) => ({
  key: label,
  label,
  value: cents,
  amount: <Money cents={cents} currency="XOF" />,
});

/**
 * The last row is written by hand to match the two above: 132240000 - 1888000 = 130352000.
 */
const sales: BarRow[] = [
  row("Ventes brutes", 132240000),
  { ...row("Retours", -1888000), series: 5, detail: "6 vente(s)" },
  { ...row("Net avant taxes", 130352000), sum: true },
];
/**
 * These add up to 143038000, the total typed into RingChart below. The shares are typed as well:
 * 90238000 of that total is 63.1 %.
 */
const payments = [
  { ...row("Cash", 90238000), detail: "178 transaction(s)", share: "63,1 %" },
  { ...row("Mobile Money", 43120000), detail: "74 transaction(s)", share: "30,1 %" },
  { ...row("Carte", 9680000), detail: "9 transaction(s)", share: "6,8 %" },
];
const products = [
  { ...row("Riz parfumé 5 kg", 23400000), initials: "R", code: "RIZ-5K", detail: "Qté nette 52" },
  { ...row("Pain baguette", 6180000), initials: "P", code: "PAIN", detail: "Qté nette 412" },
];

export function ChartSamples() {
  return (
    <div className="with-aside">
      <div className="panels">
        <Card eyebrow="Composition période" heading="Bars" className="wide">
          <Bars rows={sales} />
          <p className="footnote">Chaque ligne est un total de la période.</p>
        </Card>
        <Card heading="RingChart">
          <RingChart rows={payments} total={<Money cents={143038000} currency="XOF" />} totalLabel="Total collecté" />
        </Card>
        <Card heading="Ranking">
          <Ranking rows={products} />
        </Card>
      </div>
      <Card as="aside" heading="Signals" edge="warning">
        <Signals>
          <Signal tone="success" eyebrow="Profit" title="Profit exact">
            Tous les coûts sont connus.
          </Signal>
          <Signal tone="warning" eyebrow="Stock" title="Réassort à prévoir">
            9 article(s) sous seuil.
          </Signal>
          <Signal tone="danger" eyebrow="Crédit" title="Solde client ouvert" />
        </Signals>
      </Card>
    </div>
  );
}
