// Promotion coupons: previewed, or printed through the print dialog.
import { randomUUID } from "node:crypto";
import { z } from "zod";
import { couponsPerJob } from "../../shared/printing/print-parts.ts";
import { supportedLanguageCodes } from "../../shared/translations/index.ts";
import { writeAuditLog } from "../access/audit/audit.ts";
import { forbidden } from "../access/identity.ts";
import { can, requireAuth, type SessionContext } from "../access/session/session.ts";
import { getSettingsForStore } from "../access/settings/settings.ts";
import { withoutBlockingRestore } from "../runtime/dispatcher.ts";
import { promotionCouponDocumentHtml } from "./coupon-sheet.ts";
import { previewHtmlReceipt } from "./jobs/preview.ts";
import { printHtmlWithSystemPrinter } from "./jobs/print-job.ts";
import { printerNameSchema } from "./jobs/system-printers.ts";
import { logPrinterWarning, type PrintJobResult, printJobResult, recordPrinterAudit } from "./print-audit.ts";

/**
 * Trims before it measures: " NOEL-42 " becomes "NOEL-42", and a text of spaces alone is refused
 * as empty.
 */
const text = (maxLength: number) => z.string().trim().min(1).max(maxLength);

const couponSchema = z.object({
  // Printable ASCII is exactly what the barcode can hold.
  code: text(120).regex(/^[ -~]+$/, "Le code promotionnel contient des caractères non imprimables."),
  promotionName: text(200),
  batchName: text(200),
  offerLabel: text(300),
  couponLabel: text(120),
  conditions: z.array(text(500)).max(20),
});
/**
 * Parsing returns the trimmed texts, so the functions below work with the parsed job and never
 * with the raw input.
 */
const couponPrintSchema = z.object({
  title: text(200),
  language: z.string().trim().pipe(z.enum(supportedLanguageCodes)),
  printerName: printerNameSchema,
  coupons: z.array(couponSchema).min(1).max(couponsPerJob),
});
/**
 * The shape before parsing, which is what a caller sends.
 */
export type PromotionCouponPrintJob = z.input<typeof couponPrintSchema>;

export async function previewPromotionCoupons(token: string, input: PromotionCouponPrintJob): Promise<{ ok: true }> {
  const session = requireCouponPrinting(token);
  const job = couponPrintSchema.parse(input);
  await previewHtmlReceipt(promotionCouponDocumentHtml(job));
  // Written once the window has loaded, so a preview that fails to open leaves no entry. An error
  // from the audit itself reaches the caller here, whereas printing turns it into a warning.
  auditJob(session, randomUUID(), "previewed", { couponCount: job.coupons.length, language: job.language });
  return { ok: true };
}

export async function printPromotionCoupons(token: string, input: PromotionCouponPrintJob): Promise<PrintJobResult> {
  const session = requireCouponPrinting(token);
  const job = couponPrintSchema.parse(input);
  const { storeId } = session;
  // The same id marks the audit entry and the logged warnings of this job, so they can be matched.
  const jobId = randomUUID();
  const couponCount = job.coupons.length;
  const facts = { couponCount, language: job.language };
  // Undefined and null differ: a job without a printer name gets the store's default, while null
  // asks for no proposal at all. Using ?? here would merge the two.
  const deviceName = job.printerName === undefined ? getSettingsForStore(storeId).defaultPrinter : job.printerName;
  try {
    const html = promotionCouponDocumentHtml(job);
    // With silent off, the device name is only a proposal in the dialog. The name that comes back
    // is null, because the choice made there isn't known.
    const { printerName } = await withoutBlockingRestore(() =>
      printHtmlWithSystemPrinter({ html, deviceName, silent: false }),
    );
    // The job has been accepted by now. If a failed audit threw here, the catch below would record
    // a failed print and the user might print the sheet twice. It comes back as a warning code
    // instead.
    const warningCode = recordPrinterAudit(
      () => auditJob(session, jobId, "printed", { ...facts, printerName, status: "SENT" }),
      { jobId, storeId },
      "The accepted coupon print job could not be audited.",
    );
    return printJobResult(printerName, warningCode);
  } catch (error) {
    // The warning code is dropped here, because the caller gets the print error itself.
    recordPrinterAudit(
      () => auditJob(session, jobId, "print_failed", { ...facts, status: "FAILED" }),
      { jobId, storeId },
      "The failed coupon print job could not be audited.",
    );
    // Only ids and a count are logged, not the codes or the wording of the coupons.
    const data = { jobId, storeId, couponCount };
    logPrinterWarning("printer.promotion_coupons_failed", "Promotion coupon printing did not complete.", error, data);
    throw error;
  }
}

/**
 * Called before the job is parsed, so a user without the right learns nothing about the job's
 * validity. Either permission is enough.
 */
function requireCouponPrinting(token: string): SessionContext {
  const session = requireAuth(token);
  if (can(session, "promotions.create") || can(session, "reports.export")) return session;
  throw forbidden("Permission insuffisante pour imprimer des coupons promotionnels.");
}

function auditJob({ storeId, userId }: SessionContext, jobId: string, event: string, metadata: object): void {
  const action = `promotion_coupons.${event}`;
  writeAuditLog({ storeId, userId, action, entityType: "PromotionCouponPrintJob", entityId: jobId, metadata });
}
