/*
 * Shows the kit's parts for work done in steps, with a small working example of a return inside.
 * The counts typed in the table's steppers are held in one state, keyed by SKU, and feed both the
 * row's extra line and the sums of the ledger. The other figures are fixed and don't follow the
 * counts. The columns are built by a function at the end, which gets a way to read a count and a
 * way to change it.
 */
import { Clock, Info, PackageCheck, Plus } from "lucide-react";
import { useState } from "react";
import {
  Badge,
  Button,
  Card,
  Check,
  type Column,
  DataTable,
  Figure,
  Figures,
  Ledger,
  LedgerLine,
  Money,
  Outcome,
  Reference,
  RowActions,
  Section,
  Sections,
  Stages,
  Stepper,
} from "../../shell/kit/index.ts";

/**
 * The SKU must be unique among these lines, as the counts are stored under it; two lines with the
 * same one would share a count.
 */
const lines = [
  { name: "Riz parfumé extra long grain 25 kg", sku: "RIZ-25K", priceCents: 2150000, sold: 2 },
  { name: "Huile végétale 1 L", sku: "HUI-1L", priceCents: 140000, sold: 6 },
];
/**
 * Derived from the sample data, so a field added to the lines is known to the columns without a
 * second declaration.
 */
type Line = (typeof lines)[number];

/**
 * The first value, "order", is also the initial state of the component below; renaming it here
 * alone would leave no stage chosen at the start.
 */
const stages = [
  { value: "order", label: "Créer achat fournisseur", icon: Plus },
  { value: "wait", label: "Commandes en attente", icon: Clock },
  { value: "receive", label: "Marchandise arrivée", icon: PackageCheck },
];

/**
 * Fixes the currency in one place for the figures, the ledger and the price column.
 */
const amount = (cents: number) => <Money cents={cents} currency="XOF" />;

/**
 * Changing a stage moves the choice in Stages and nothing else: the sections below stay the same
 * whatever stage is chosen.
 */
export function StepSamples() {
  const [stage, setStage] = useState("order");
  // A SKU that is missing has not been touched, while null is a value that the stepper reported.
  // At the start the oil has a count of 1 and the rice has no entry.
  const [counts, setCounts] = useState<Record<string, number | null>>({ "HUI-1L": 1 });
  // For sums and conditions both a missing count and null weigh 0. The stepper gets its value by
  // another function, which turns just the missing one into 0 and lets null through.
  const countOf = ({ sku }: Line) => counts[sku] ?? 0;
  // At the start this is 0 × 2150000 + 1 × 140000 = 140000, and the ledger's last line, after the
  // fixed 35000 of discount, gets 105000. With both lines at their maximum it is 2 × 2150000 + 6 ×
  // 140000 = 5140000.
  const totalCents = lines.reduce((sum, line) => sum + countOf(line) * line.priceCents, 0);
  return (
    <Card flush heading="Stages, Section, Figures, Ledger, Outcome" className="steps">
      <Section>
        <Stages label="Étapes des achats" choices={stages} value={stage} onValue={setStage}>
          <span>
            <Info className="icon" />
            Approvisionner direct
          </span>
        </Stages>
      </Section>
      <Section step="Étape 1" heading="Vente trouvée" actions={<Badge tone="success">Aucun retour</Badge>}>
        <Figures across={4}>
          <Figure label="Articles" detail="Produits simples et variantes">
            8
          </Figure>
          <Figure label="Déjà retourné" tone="warning">
            1
          </Figure>
          <Figure label="Total original">{amount(123450000)}</Figure>
          <Figure label="Écart" tone="soft">
            Non disponible
          </Figure>
        </Figures>
      </Section>
      <Section step="Étape 2" heading="Articles à retourner" description="DataTable : dense, below, followUp">
        <DataTable
          dense
          label="Articles à retourner"
          columns={lineColumns(
            ({ sku }) => (counts[sku] === undefined ? 0 : counts[sku]),
            ({ sku }, count) => setCounts({ ...counts, [sku]: count }),
          )}
          rows={lines}
          followUp={(line) => countOf(line) > 0 && <Check bare label="Remettre en stock" />}
        />
      </Section>
      <Sections shares={[2, 3]}>
        <Section>
          <Ledger>
            <LedgerLine label="Sous-total">{amount(totalCents)}</LedgerLine>
            <LedgerLine label="Remises" tone="success">
              {amount(-35000)}
            </LedgerLine>
            <LedgerLine label="Total" sum="large">
              {amount(totalCents - 35000)}
            </LedgerLine>
          </Ledger>
        </Section>
        <Section>
          <Outcome>
            <Figure label="Actuel">6</Figure>
            <Figure label="Entrée" tone="success">
              +24
            </Figure>
            <Figure label="Après">30</Figure>
          </Outcome>
          <Outcome tone="danger">
            <Figure label="Écart de clôture" detail="Manquant">
              {amount(-50000)}
            </Figure>
          </Outcome>
        </Section>
      </Sections>
    </Card>
  );
}

/**
 * Called on each render of StepSamples, so the two functions it receives see the current counts; a
 * list built once would keep showing the first ones. Being a const, it is set after the component
 * is defined but before React renders it.
 */
const lineColumns = (
  countOf: (line: Line) => number | null,
  onCount: (line: Line, count: number | null) => void,
): Column<Line>[] => [
  {
    key: "name",
    header: "Produit",
    kind: "name",
    // The SKU has no column of its own: it goes under the name through "below", with its own
    // header.
    render: ({ name }) => <b>{name}</b>,
    below: { header: "SKU", render: ({ sku }) => sku },
  },
  {
    key: "ticket",
    header: "Ticket",
    dispensable: "early",
    maxWidthPx: 168,
    // Ignores its row and gives the same long text each time, which puts the width limit of the
    // column to the test.
    render: () => <Reference>TV-001-01A7-20261226-000031</Reference>,
  },
  { key: "sold", header: "Qté vendue", kind: "number", dispensable: true, render: ({ sold }) => sold },
  {
    key: "count",
    header: "À retourner",
    // The quantity sold is the upper bound: 2 for the rice, 6 for the oil. The labels carry the
    // product's name, so the controls of two rows can be told apart when they are read aloud.
    render: (line) => (
      <Stepper
        value={countOf(line)}
        max={line.sold}
        labels={{
          field: `Quantité pour ${line.name}`,
          less: `Retirer un ${line.name}`,
          more: `Ajouter un ${line.name}`,
        }}
        onValue={(count) => onCount(line, count)}
      />
    ),
  },
  { key: "price", header: "Prix d’origine", kind: "number", render: ({ priceCents }) => amount(priceCents) },
  {
    key: "actions",
    header: "",
    // The buttons have no handlers and the row is not used; they show three variants side by side
    // in one cell.
    render: () => (
      <RowActions>
        <Button variant="ghost" size="sm">
          Modifier
        </Button>
        <Button variant="warning" size="sm">
          Suspendre
        </Button>
        <Button variant="danger" size="sm">
          Archiver
        </Button>
      </RowActions>
    ),
  },
];
