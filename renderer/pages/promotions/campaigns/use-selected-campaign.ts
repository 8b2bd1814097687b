import { useState } from "react";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { service } from "../../../shell/service.ts";
import type { Campaign, Generation } from "../records.ts";

export type SelectedCampaign = ReturnType<typeof useSelectedCampaign>;

/** The campaign of the codes tab, at first the newest. The plain codes of the last generation are kept only here. */
export function useSelectedCampaign(campaigns: readonly Campaign[]) {
  const token = useToken();
  const [batchId, select] = useState("");
  const [lastGeneration, setLastGeneration] = useState<Generation | null>(null);
  if (!batchId && campaigns[0]) select(campaigns[0].id);

  const generation = lastGeneration?.batch.id === batchId ? lastGeneration : null;
  // A new campaign is in the list only once that has been loaded again.
  const campaign = campaigns.find(({ id }) => id === batchId) ?? generation?.batch;

  const listCodes = async () => ({ batchId, lines: await service.promotionCodes.listBatchCodes({ token, batchId }) });
  const { data: codes, error } = useLatest(batchId ? listCodes : null, [
    token,
    batchId,
    campaign?.expiresAt,
    campaign?.state,
  ]);
  return {
    campaign,
    /** The previous campaign's codes stay until the new ones have arrived. */
    codes,
    generation,
    error,
    select,
    selectGenerated(next: Generation) {
      setLastGeneration(next);
      select(next.batch.id);
    },
  };
}
