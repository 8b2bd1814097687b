import { useMemo, useState } from "react";
import { localIso } from "../../../../shared/days.ts";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useCurrency } from "../../../shell/contexts/runtime-settings.tsx";
import { saveCsvFile } from "../../../shell/save-file.ts";
import { service } from "../../../shell/service.ts";
import type { SelectedCampaign } from "../campaigns/use-selected-campaign.ts";
import type { CodeLine, Promotion } from "../records.ts";
import { couponViewData, matchLinesToCodes, type PlainCode, plainCodesOf } from "./coupon.ts";
import type { CouponOutput } from "./use-coupon-output.ts";

export type Coupons = ReturnType<typeof useCoupons>;

/** The coupon in the dialog. A generated one has its position among the others; a revealed one stands alone. */
interface Shown {
  code: PlainCode;
  index?: number;
  /** Of the code or of its campaign. */
  state?: string | undefined;
}

/** Turns the codes of the selected campaign into coupons. */
export function useCoupons(
  { campaign, generation, codes }: SelectedCampaign,
  promotions: readonly Promotion[],
  output: CouponOutput,
) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const currency = useCurrency();
  const [shown, setShown] = useState<Shown | null>(null);
  const generated = useMemo(
    () => (generation && campaign ? plainCodesOf(generation, campaign) : []),
    [generation, campaign],
  );
  const ownLines = codes?.batchId === generation?.batch.id ? codes?.lines : undefined;
  const positions = useMemo(() => matchLinesToCodes(ownLines ?? [], generated), [ownLines, generated]);

  /** Where a print of the whole campaign has stopped. The next one goes on from there. */
  const [printed, setPrinted] = useState({ batchId: "", count: 0 });

  const couponOf = (code: PlainCode) =>
    couponViewData(
      code,
      promotions.find(({ id }) => id === code.promotionId),
      t,
      currency,
    );

  function generatedAt(index: number): Shown | null {
    const code = generated[index];
    return code ? { code, index, state: campaign?.state } : null;
  }

  /** A revealed code is never kept: each use asks again, and so stands in the audit log. */
  const resolve = async ({ id }: CodeLine): Promise<Shown> =>
    generatedAt(positions.get(id) ?? -1) ?? { code: await service.promotionCodes.revealCode({ token, codeId: id }) };
  const sourceOf = (line: CodeLine) => async () => couponOf((await resolve(line)).code);

  /** Why no coupon can be made for a code; null when one can. */
  function obstacleOf({ id, recoverable }: CodeLine) {
    if (positions.has(id)) return null;
    if (!can("reports.export")) return "promotions.codes.revealPermission";
    if (recoverable) return null;
    return generation ? "promotions.codes.lineUnavailable" : "promotions.codes.historyUnavailable";
  }

  return {
    generated,
    isPrinting: output.isPrinting,
    shown: shown && { ...shown, coupon: couponOf(shown.code) },
    showGenerated: (index: number) => setShown(generatedAt(index)),
    hide: () => setShown(null),
    printGenerated() {
      if (!generation) return;
      const { id: batchId, name } = generation.batch;
      const from = printed.batchId === batchId ? printed.count % generated.length : 0;
      output.printCampaign(name, generated.map(couponOf), from, (count) => setPrinted({ batchId, count }));
    },
    saveGenerated() {
      if (!generation || !campaign) return;
      const { batch, csvFileName, csvContent } = generation;
      // Dated like the coupons: the promotion may have got another end since.
      const [before, current] = [batch, campaign].map(({ expiresAt }) => localIso(new Date(expiresAt)));
      output.attempt(() => saveCsvFile(csvFileName, csvContent.replaceAll(`"${before}"`, `"${current}"`)));
    },
    obstacleOf,
    ofLine: {
      view: (line: CodeLine) => output.attempt(async () => setShown({ ...(await resolve(line)), state: line.state })),
      print: (line: CodeLine) => output.printOne(sourceOf(line)),
      download: (line: CodeLine) => output.download(sourceOf(line)),
    },
  };
}
