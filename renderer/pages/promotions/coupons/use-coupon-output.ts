import { couponsPerJob, partsOf } from "../../../../shared/printing/print-parts.ts";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useFailureToast, usePrintToast, useToast } from "../../../shell/contexts/toast.tsx";
import { useBusy } from "../../../shell/hooks/use-busy.ts";
import type { Failure } from "../../../shell/hooks/use-failure.ts";
import { service } from "../../../shell/service.ts";
import { type CouponViewData, promotionCouponPrintJob } from "./coupon.ts";
import { downloadPromotionCouponImage } from "./coupon-image.ts";

export type CouponOutput = ReturnType<typeof useCouponOutput>;

/** Gives a coupon, whose code may first have to be revealed. */
type CouponSource = () => CouponViewData | Promise<CouponViewData>;

/** Prints, previews and saves coupons. One print runs at a time; another one that is asked for meanwhile is dropped. */
export function useCouponOutput(failure: Failure) {
  const { t, language } = useI18n();
  const token = useToken();
  const notify = useToast();
  const notifyPrinted = usePrintToast();
  const notifyFailure = useFailureToast();
  const [isPrinting, whilePrinting] = useBusy();

  async function attempt(work: () => Promise<unknown>) {
    failure.report(null);
    try {
      await work();
    } catch (error) {
      failure.report(error);
      notifyFailure(error);
    }
  }

  const jobOf = (coupon: CouponViewData) =>
    promotionCouponPrintJob([coupon], t("promotions.coupon.printSingleTitle", { code: coupon.code }), language);

  const print = (makeJob: () => Promise<ReturnType<typeof jobOf>>) =>
    whilePrinting(() =>
      attempt(async () => {
        const sent = await service.printer.printPromotionCoupons({ token, job: await makeJob() });
        notifyPrinted(sent, t("promotions.toasts.printSent"));
      }),
    );

  return {
    isPrinting,
    /** Shows a failure of the work on the error line and as a toast. */
    attempt,
    printOne: (source: CouponSource) => print(async () => jobOf(await source())),
    /** `from` is the first coupon to print, and `onSent` hears how many are out after each part. */
    printCampaign: (name: string, coupons: readonly CouponViewData[], from: number, onSent: (count: number) => void) =>
      whilePrinting(() =>
        attempt(async () => {
          const title = t("promotions.coupon.printDocumentTitle", { name });
          let count = from;
          for (const part of partsOf(coupons.slice(from), couponsPerJob)) {
            const job = promotionCouponPrintJob(part, title, language);
            const sent = await service.printer.printPromotionCoupons({ token, job });
            count += part.length;
            onSent(count);
            const total = coupons.length;
            const done = t("promotions.toasts.printSent");
            notifyPrinted(sent, count < total ? t("promotions.toasts.couponsSent", { count, total }) : done);
          }
        }),
      ),
    preview: (coupon: CouponViewData) =>
      attempt(() => service.printer.previewPromotionCoupons({ token, job: jobOf(coupon) })),
    download: (source: CouponSource) =>
      attempt(async () => {
        await downloadPromotionCouponImage(await source(), t);
        notify(t("promotions.toasts.imageDownloaded"), "good");
      }),
  };
}
