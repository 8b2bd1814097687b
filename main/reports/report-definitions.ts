// What each metric means. Every report carries this list.
import type { ReportDefinition } from "../../shared/reports/report-record.ts";

/**
 * The texts are fixed and not derived from the calculations, so a change to how a figure is
 * computed needs its definition changed here as well. A key is not always the name of a report
 * field: `collectedPaymentsCents` explains what the payments block calls `totalCollectedCents`,
 * and `unpaidCreditBalanceCents` explains `currentUnpaidCreditBalanceCents`. The list does not
 * depend on permissions, so a report also defines figures whose blocks are withheld. Exact and
 * estimated profit and cost have separate entries because a report fills only one of each pair.
 * `readonly` matters, since all reports built in one thread share this same array.
 */
export const reportBusinessDefinitions: readonly ReportDefinition[] = [
  {
    key: "grossSalesBeforeDiscountsCents",
    label: "Ventes brutes avant remises",
    definition: "Somme des sous-totaux de vente avant remises, promotions, taxes et retours.",
  },
  {
    key: "manualDiscountsCents",
    label: "Remises manuelles",
    definition: "Somme des remises saisies manuellement sur les ventes de la période.",
  },
  {
    key: "promotionDiscountsCents",
    label: "Promotions brutes",
    definition: "Somme des rabais promotionnels appliqués sur les ventes avant impact des retours.",
  },
  {
    key: "promotionReturnedCents",
    label: "Promotions retournées",
    definition: "Part des rabais promotionnels associée aux articles retournés pendant la période.",
  },
  {
    key: "netSalesBeforeTaxCents",
    label: "Ventes nettes avant taxes",
    definition: "Ventes brutes moins remises, promotions et valeur avant taxes des retours.",
  },
  {
    key: "taxGrossCollectedCents",
    label: "Taxes brutes",
    definition: "Taxes calculées sur les ventes admissibles de la période, avant retours.",
  },
  {
    key: "taxReturnedCents",
    label: "Taxes retournées",
    definition: "Taxes remboursées par les retours complétés dans la période.",
  },
  { key: "taxNetCollectedCents", label: "Taxes nettes", definition: "Taxes brutes moins taxes retournées." },
  {
    key: "grossSalesAfterTaxCents",
    label: "Ventes avec taxes",
    definition: "Total des ventes après remises, promotions et taxes, avant retours.",
  },
  {
    key: "refundsCents",
    label: "Retours remboursés",
    definition: "Montants remboursés par les retours complétés dans la période.",
  },
  {
    key: "netSalesAfterReturnsCents",
    label: "Ventes nettes après retours",
    definition: "Ventes avec taxes moins remboursements de retours.",
  },
  {
    key: "collectedPaymentsCents",
    label: "Paiements encaissés",
    definition: "Somme des paiements validés hors crédit client et points fidélité.",
  },
  {
    key: "creditSalesCents",
    label: "Ventes à crédit",
    definition: "Part des ventes payée par crédit client au moment de la vente.",
  },
  {
    key: "creditSettlementsCents",
    label: "Règlements de crédit",
    definition: "Paiements ultérieurs de solde client, calculés depuis CustomerCreditMovement.",
  },
  {
    key: "unpaidCreditBalanceCents",
    label: "Solde crédit client",
    definition: "Solde courant dû par les clients actifs.",
  },
  {
    key: "grossProfitCents",
    label: "Profit brut exact",
    definition: "Ventes nettes avant taxes moins coût historique capturé au moment de la vente, net des retours.",
  },
  {
    key: "estimatedGrossProfitCents",
    label: "Profit brut estimé",
    definition:
      "Ventes nettes avant taxes moins coût historique disponible et coût d'achat actuel pour les lignes anciennes sans snapshot.",
  },
  {
    key: "costOfGoodsSoldCents",
    label: "COGS exact",
    definition:
      "Coût des marchandises vendues net des retours, disponible seulement lorsque toutes les lignes ont un snapshot.",
  },
  {
    key: "estimatedCostOfGoodsSoldCents",
    label: "COGS estimé",
    definition:
      "Coût des marchandises vendues net des retours, estimé avec le coût d'achat actuel pour les lignes anciennes sans snapshot.",
  },
  {
    key: "cogsCoveragePercent",
    label: "Couverture COGS",
    definition: "Pourcentage des lignes de vente et de retour couvertes par un coût historique capturé.",
  },
];
