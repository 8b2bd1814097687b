// Shelf labels for products and variants, printed without a dialog on the label printer.
import { randomUUID } from "node:crypto";
import { z } from "zod";
import { sumOf } from "../../shared/pricing/amounts.ts";
import {
  type LabelRenderItem,
  labelFormatIds,
  labelJobLimits,
  productLabelFormats,
} from "../../shared/printing/label.ts";
import { writeAuditLog } from "../access/audit/audit.ts";
import { requireAuth } from "../access/session/session.ts";
import { getSettingsForStore } from "../access/settings/settings.ts";
import { type ProductPage, readProductPage } from "../catalog/products/product-queries.ts";
import { findProductsByIds, type Product } from "../catalog/products/products.ts";
import type { DesktopPrinter } from "../desktop/desktop.ts";
import { AppError } from "../runtime/errors.ts";
import { isTrainingMode } from "../runtime/profile.ts";
import { searchTextSchema } from "../runtime/schemas.ts";
import { printHtmlWithSystemPrinter } from "./jobs/print-job.ts";
import { listSystemPrinters, printerNameSchema } from "./jobs/system-printers.ts";
import { productLabelHtml } from "./label-sheet.ts";
import { logPrinterWarning, type PrintJobResult, printJobResult, recordPrinterAudit } from "./print-audit.ts";

/** A whole number from 1 up, also as text. */
const countSchema = (max = Number.MAX_SAFE_INTEGER) =>
  z.union([z.number(), z.string().transform(Number)]).pipe(z.int().min(1).max(max));
const targetIdSchema = z.string().trim().min(1).max(100);

/**
 * Without a page or size, the first 20 products are listed; a size above 50 is refused, not
 * lowered.
 */
const labelProductListSchema = z.object({
  query: searchTextSchema.optional(),
  page: countSchema().default(1),
  pageSize: countSchema(50).default(20),
});
const labelTargetSchema = z.object({
  productId: targetIdSchema,
  variantId: targetIdSchema.nullish(),
  quantity: countSchema(labelJobLimits.copiesPerItem),
});
/**
 * Apart from the items, format and printer, each field is a switch for a line of the label.
 * `printProductLabels` hands on whatever remains as the label content, so a field of another kind
 * has to be taken out there.
 */
const labelPrintSchema = z.object({
  items: z.array(labelTargetSchema).min(1).max(labelJobLimits.items),
  format: z.enum(labelFormatIds),
  printerName: printerNameSchema,
  showCompanyName: z.boolean(),
  showProductName: z.boolean(),
  showVariant: z.boolean(),
  showPrice: z.boolean(),
  showSku: z.boolean(),
});
type LabelTarget = z.output<typeof labelTargetSchema>;
/**
 * What a caller may send, before parsing: a quantity can still be the text "3", which
 * `LabelTarget` holds as the number 3.
 */
export type ProductLabelJob = z.input<typeof labelPrintSchema>;

export interface LabelPrinterSetup {
  printers: DesktopPrinter[];
  /** The store's label printer. */
  defaultPrinter: string | null;
}

export function listLabelProducts(token: string, filter: z.input<typeof labelProductListSchema>): ProductPage {
  const { storeId } = requireAuth(token, "labels.print");
  const search = labelProductListSchema.parse(filter);
  // Leaves out the services and inactive products that `assertPrintable` would refuse later.
  return readProductPage(storeId, { ...search, kind: "PRODUCT", activeOnly: true }, false);
}

/**
 * The configured name isn't compared with the list, so it can be null or name a printer that is
 * absent.
 */
export async function getLabelPrinterSetup(token: string): Promise<LabelPrinterSetup> {
  const { storeId } = requireAuth(token, "labels.print");
  const { labelPrinterName } = getSettingsForStore(storeId).peripheralConfig.printer;
  return { printers: await listSystemPrinters(), defaultPrinter: labelPrinterName };
}

/**
 * Everything that can be refused is checked before the printer is involved, so a job with one bad
 * target prints none of its labels. The audit entry is written only after the document was sent.
 */
export async function printProductLabels(
  token: string,
  input: ProductLabelJob,
): Promise<PrintJobResult & { labelCount: number }> {
  const { storeId, userId } = requireAuth(token, "labels.print");
  const { items: targets, format, printerName: askedPrinter, ...content } = labelPrintSchema.parse(input);
  // Needs only the request, so it runs before any product is read.
  const labelCount = countLabels(targets);
  // Two variants of one product share its id, which is looked up and audited once.
  const productIds = [...new Set(targets.map(({ productId }) => productId))];
  // Found by id, because the targets set the order of the labels. An id without a product gives
  // undefined, which `resolveRenderItem` refuses.
  const products = new Map(findProductsByIds(storeId, productIds).map((product) => [product.id, product]));
  const settings = getSettingsForStore(storeId);
  const items = targets.map((target) => resolveRenderItem(products.get(target.productId), target));

  // Links the log and audit entries of this job.
  const jobId = randomUUID();
  const trainingMode = isTrainingMode();
  const paper = productLabelFormats[format];
  // Not `??`, which would turn an explicit null into the configured printer. Null has to reach the
  // print job, where a silent job takes the system's default.
  const requestedPrinter =
    askedPrinter === undefined ? settings.peripheralConfig.printer.labelPrinterName : askedPrinter;
  const { printerName } = await printHtmlWithSystemPrinter({
    html: productLabelHtml({ items, format: paper, content, settings, training: trainingMode }),
    deviceName: requestedPrinter,
    silent: true,
    pageSizeMicrons: { width: paper.widthMm * 1000, height: paper.heightMm * 1000 },
  }).catch((error) => {
    const data = { jobId, storeId, labelCount, format, requestedPrinter };
    logPrinterWarning("printer.product_labels_failed", "Product label printing did not complete.", error, data);
    // Logged, then passed on unchanged, so the caller still learns whether something may have been
    // printed. No audit entry follows.
    throw error;
  });

  const metadata = { format, labelCount, targetCount: targets.length, productIds, printerName, trainingMode };
  const entry = { storeId, userId, action: "product_labels.printed", entityType: "ProductLabelJob", entityId: jobId };
  // The write is handed over as a function, so that its failure becomes a warning code. An error
  // here would invite a second print of labels that are already out.
  const warningCode = recordPrinterAudit(() => writeAuditLog({ ...entry, metadata }), { jobId, storeId, labelCount });
  return { ...printJobResult(printerName, warningCode), labelCount };
}

/** Refuses a job that names a target twice or is too large. */
function countLabels(targets: readonly LabelTarget[]): number {
  // Pairs are compared as text, since a `Set` would take two equal arrays for different ones. A
  // variant left out and a null one both give `["tea",null]`.
  const distinct = new Set(targets.map(({ productId, variantId }) => JSON.stringify([productId, variantId ?? null])));
  if (distinct.size < targets.length) {
    throw new AppError(
      "LABEL_DUPLICATE_TARGET",
      "Un produit ou une variante apparaît plusieurs fois dans la file d’impression.",
    );
  }
  // Counts copies, not targets: a few items can exceed the limit together while each stays within
  // its own.
  const labelCount = sumOf(targets, "quantity");
  if (labelCount > labelJobLimits.labels) {
    throw new AppError("LABEL_JOB_TOO_LARGE", "Un travail d’impression ne peut pas dépasser 500 étiquettes.");
  }
  return labelCount;
}

/**
 * Turns a target into what its label shows. A variant's price counts even when it is 0; only a
 * missing one falls back to the product's.
 */
function resolveRenderItem(product: Product | undefined, { variantId, quantity }: LabelTarget): LabelRenderItem {
  assertPrintable(product);
  const variant = resolveVariant(product, variantId);
  // Both codes come from the same source. A variant without a barcode doesn't borrow the
  // product's, which would scan as the product and not as the variant.
  const { sku, barcode } = variant ?? product;
  const priceCents = variant?.priceCents ?? product.salePriceCents;
  return { productName: product.name, variantName: variant?.name ?? null, sku, barcode, priceCents, quantity };
}

/**
 * Narrows the type too, so the caller can read the product afterwards. An inactive service is
 * reported as a service, because that check comes first.
 */
function assertPrintable(product: Product | undefined): asserts product {
  if (!product) {
    throw new AppError("LABEL_PRODUCT_NOT_FOUND", "Un produit sélectionné est introuvable. Rafraîchissez la liste.");
  }
  if (product.kind === "SERVICE") {
    throw new AppError("LABEL_SERVICE_UNSUPPORTED", "Les services ne peuvent pas recevoir d’étiquettes de stock.");
  }
  if (!product.active) {
    const message = `Le produit « ${product.name} » est inactif et ne peut pas être imprimé.`;
    throw new AppError("LABEL_PRODUCT_INACTIVE", message);
  }
}

/**
 * Null means a product without variants, whose own codes and price are used. A product that has
 * variants can't be printed without choosing one.
 */
function resolveVariant({ name, hasVariants, variants }: Product, variantId: string | null | undefined) {
  if (!hasVariants) {
    if (!variantId) return null;
    throw new AppError("LABEL_VARIANT_INVALID", `Le produit « ${name} » ne possède pas cette variante.`);
  }
  if (!variantId) throw new AppError("LABEL_VARIANT_REQUIRED", `Sélectionnez une variante active pour « ${name} ».`);
  // Searches this product's variants only, so the id of another product's variant counts as not
  // found, with the same error as an inactive one.
  const variant = variants.find(({ id }) => id === variantId);
  if (variant?.active) return variant;
  throw new AppError("LABEL_VARIANT_INACTIVE", `Une variante de « ${name} » est introuvable ou inactive.`);
}
