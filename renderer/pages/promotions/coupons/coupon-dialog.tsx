/*
 * Shows a coupon in a modal with buttons to preview, download and print it. What is open is
 * decided by coupons.shown: a coupon with an index belongs to the generated codes and gets the
 * list beside it, one without an index stands alone. Choosing another coupon in the list calls
 * showGenerated, which changes the shown index, and the dialog follows from that.
 */
import { Download, Printer } from "lucide-react";
import { useEffect, useRef } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime } from "../../../shell/format.ts";
import { Button, InlineRecord, Modal, Records } from "../../../shell/kit/index.ts";
import { pageOf } from "../page-of.ts";
import { PageTurner } from "../page-turner.tsx";
import { PromotionCouponCard } from "./coupon-card.tsx";
import styles from "./coupons.module.css";
import { RefusedCodes } from "./refused-codes.tsx";
import type { CouponOutput } from "./use-coupon-output.ts";
import type { Coupons } from "./use-coupons.ts";

const pageSize = 100;

export function CouponDialog({ coupons, output }: { coupons: Coupons; output: CouponOutput }) {
  const { t } = useI18n();
  // Has to stay below the hook call, as React needs the same hooks on each render, whether the
  // dialog is open or not.
  if (!coupons.shown) return null;
  const { coupon, index, state } = coupons.shown;
  return (
    <Modal
      open
      size="lg"
      title={
        index === undefined
          ? t("promotions.coupon.couponTitle", { code: coupon.codeMasked })
          : t("promotions.coupon.couponsTitle", { name: coupon.batchName })
      }
      onClose={coupons.hide}
      footer={
        <>
          <Button variant="ghost" onClick={coupons.hide}>
            {t("common.actions.close")}
          </Button>
          <Button variant="secondary" onClick={() => output.preview(coupon)}>
            {t("promotions.coupon.previewPrint")}
          </Button>
          <Button variant="secondary" icon={Download} onClick={() => output.download(() => coupon)}>
            {t("promotions.coupon.downloadPng")}
          </Button>
          <Button icon={Printer} loading={output.isPrinting} onClick={() => output.printOne(() => coupon)}>
            {t("promotions.coupon.print")}
          </Button>
        </>
      }
    >
      <RefusedCodes state={state} />
      <div className={styles.beside}>
        {index !== undefined && <GeneratedList coupons={coupons} current={index} />}
        <PromotionCouponCard data={coupon} />
      </div>
    </Modal>
  );
}

function GeneratedList({ coupons: { generated, showGenerated }, current }: { coupons: Coupons; current: number }) {
  const { t } = useI18n();
  const list = useRef<HTMLUListElement>(null);
  // The page follows from the current coupon and is not a state of its own. Coupon 250, counted
  // from zero, gives page 3, which starts at index 200. Turning to a page thus selects its first
  // coupon: page 2 calls showGenerated(100).
  const { items, firstIndex, page, totalPages } = pageOf(generated, Math.floor(current / pageSize) + 1, pageSize);
  useEffect(() => {
    // Children are counted within the page, so coupon 250 is child 50. This relies on each record
    // being one direct child of the list. With "nearest", a record that is already in view does
    // not move.
    list.current?.children[current - firstIndex]?.scrollIntoView({ block: "nearest" });
  }, [current, firstIndex]);
  return (
    <div className={styles.list}>
      <Records ref={list} look="boxed" aria-label={t("promotions.coupon.generatedAria")}>
        {items.map(({ code, codeMasked, expiresAt }, offset) => (
          <InlineRecord
            key={code}
            name={codeMasked}
            detail={dateTime(expiresAt)}
            current={firstIndex + offset === current}
            onPress={() => showGenerated(firstIndex + offset)}
          />
        ))}
      </Records>
      {totalPages > 1 && (
        <PageTurner page={page} totalPages={totalPages} onPage={(next) => showGenerated((next - 1) * pageSize)} />
      )}
    </div>
  );
}
