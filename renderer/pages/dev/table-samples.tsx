/*
 * Shows the kit's tables, metrics and cards with fixed data, as three separate components. The
 * table samples hold the chosen row and the current page in their own state, so selection and
 * paging respond to clicks. The metrics and the cards hold no state. One list of columns serves
 * both the filled table and the empty one.
 */
import { Package, Receipt, TrendingUp, Wallet } from "lucide-react";
import { useState } from "react";
import {
  Badge,
  Button,
  Card,
  type Column,
  DataTable,
  Fact,
  Facts,
  Metric,
  Metrics,
  Money,
  NameCell,
  Pager,
  Panel,
  StatusBadge,
  Thumb,
} from "../../shell/kit/index.ts";
import styles from "./dev.module.css";

interface SampleSale {
  /**
   * Serves as the row key, so it must be unique: the selection is stored as this text and not as
   * an index.
   */
  reference: string;
  client: string;
  /**
   * Given to StatusBadge as a status of a "sale"; the type is a plain string, so a misspelt status
   * is not caught here.
   */
  status: string;
  totalCents: number;
}

/**
 * One row for each of three statuses, with amounts of different lengths to show how the number
 * column lines up.
 */
const sales: SampleSale[] = [
  { reference: "TV-20261226-000042", client: "Mme Mireille Dossou", status: "PAID", totalCents: 1888000 },
  { reference: "TV-20261226-000041", client: "Client comptoir", status: "UNPAID", totalCents: 123450000 },
  { reference: "TV-20261226-000040", client: "Kossi Amégan", status: "CANCELLED", totalCents: 45000 },
];

/**
 * The order matters: the empty table takes the first three with slice(0, 3), which leaves out the
 * actions. A column put before them would change what that table shows.
 */
const columns: Column<SampleSale>[] = [
  {
    key: "client",
    header: "Client",
    kind: "name",
    render: (sale) => <NameCell start={<Thumb />} name={sale.client} detail={sale.reference} />,
  },
  { key: "status", header: "Statut", render: (sale) => <StatusBadge of="sale" status={sale.status} /> },
  {
    key: "total",
    header: "Total",
    kind: "number",
    render: (sale) => <Money cents={sale.totalCents} currency="XOF" />,
  },
  {
    key: "actions",
    header: "",
    keepsPresses: true,
    // The button has no handler. The column is marked keepsPresses because the rows around it
    // react to clicks themselves.
    render: () => (
      <Button variant="secondary" size="sm">
        Détail
      </Button>
    ),
  },
];

/**
 * The second card gives the table no rows and no handlers, which shows its empty state under real
 * headers.
 */
export function TableSamples() {
  // Starts on the second sale, TV-20261226-000041, so a selected row is visible before any click.
  // With a shorter list the value would be undefined and no row would match.
  const [selected, setSelected] = useState(sales[1]?.reference);
  // Drives the pager alone: 45 entries at 20 a page make three pages, the last with 5, while the
  // table keeps its three rows on all of them.
  const [page, setPage] = useState(1);
  return (
    <>
      <Card heading="DataTable" actions={<Badge>3 ventes</Badge>}>
        <DataTable
          columns={columns}
          rows={sales}
          getRowKey={(sale) => sale.reference}
          onRowClick={(sale) => setSelected(sale.reference)}
          selectedRowKey={selected}
        />
        <Pager page={page} pageSize={20} total={45} onPage={setPage} />
      </Card>
      <Card heading="DataTable, vide">
        <DataTable columns={columns.slice(0, 3)} rows={[]} />
      </Card>
    </>
  );
}

/**
 * Covers two currencies, a negative amount with the danger tone, and a plain number in the place
 * of Money.
 */
export function FigureSamples() {
  return (
    <Metrics>
      <Metric label="Ventes nettes du jour" icon={TrendingUp} detail="47 vente(s), retours soustraits">
        <Money cents={26840000} currency="XOF" />
      </Metric>
      <Metric label="Taxes" icon={Receipt} detail="Net retours">
        <Money cents={123450000} currency="EUR" />
      </Metric>
      <Metric label="Écart caisse" icon={Wallet} tone="danger" detail="À vérifier avant la clôture">
        <Money cents={-50000} currency="XOF" />
      </Metric>
      <Metric label="Stock faible actuel" icon={Package} detail="Indépendant de la période">
        9
      </Metric>
    </Metrics>
  );
}

/**
 * Compares the densities and tones of Card with a Panel; the headings name the variant that each
 * card shows.
 */
export function CardSamples() {
  return (
    <div className={styles.cards}>
      <Card density="compact" heading="Card, compact">
        Dans une colonne étroite.
      </Card>
      <Panel title="Panel" actions={<Badge tone="success">Ouvert</Badge>}>
        <Facts look="even">
          <Fact label="Prix vente">
            <Money cents={140000} currency="XOF" />
          </Fact>
          <Fact label="Stock">31</Fact>
        </Facts>
      </Panel>
      <Card density="spacious" heading="Card, spacious">
        Seule au milieu d’un écran.
      </Card>
      <Card tone="subtle" heading="Card, subtle">
        Regroupe sans peser.
      </Card>
      <Card tone="elevated" heading="Card, elevated">
        Flotte au-dessus de la page.
      </Card>
    </div>
  );
}
