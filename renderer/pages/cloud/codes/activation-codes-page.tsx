/*
 * Lists activation codes beside a form that generates new ones, either as a page or embedded in a
 * tab. Codes and reference users are loaded separately, and their errors share one failure line
 * with those of generating and revoking. Both kinds of change reload the two lists afterwards. A
 * newly generated code is shown in a dialog and kept in memory until that dialog closes.
 */
import { useState } from "react";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { ask, ErrorLine, PageHead, Panel, RefreshButton } from "../../../shell/kit/index.ts";
import { type PayloadOf, service } from "../../../shell/service.ts";
import type { ActivationCode } from "../records.ts";
import { CodeDialog } from "./code-dialog.tsx";
import { CodeForm } from "./code-form.tsx";
import { CodeTable } from "./code-table.tsx";

export function ActivationCodesPage() {
  return (
    <main className="page">
      <ActivationCodes />
    </main>
  );
}

interface ActivationCodesProps {
  /** In a tab of the users page, which has its own heading. */
  embedded?: boolean;
  /** Each change asks for the lists again. */
  refreshKey?: number;
}

export function ActivationCodes({ embedded = false, refreshKey }: ActivationCodesProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const notify = useToast();
  // Generating needs both rights, because the form works with the list of users. Without them no
  // loader is given for the users, and the form is disabled.
  const mayGenerate = can("activation_codes.manage") && can("users.read");
  const codes = useLatest(() => service.activationCodes.list({ token }), [token, refreshKey]);
  const users = useLatest(mayGenerate ? () => service.stores.referenceUsers({ token }) : null, [
    token,
    refreshKey,
    mayGenerate,
  ]);
  // An error from loading the codes takes precedence over one from loading the users.
  const failure = useFailure(codes.error ?? users.error);
  const generating = useAction(failure);
  // A count and not a flag, because revocations can overlap. With two running it goes 0, 1, 2;
  // when the first ends it drops to 1, and the form still shows as saving.
  const [revocationsRunning, setRevocationsRunning] = useState(0);
  /** Exists only here, and only while its dialog is open. */
  const [plainCode, setPlainCode] = useState<string | null>(null);

  // Clears the reported failure before loading, so an old message doesn't outlive a fresh attempt.
  async function reload() {
    failure.report(null);
    await Promise.all([codes.reload(), users.reload()]);
  }

  const generate = (input: PayloadOf<"activationCodes:generate">["input"]) =>
    generating.run(
      async () => {
        // The plain code is stored before the reload, so the dialog doesn't have to wait for the
        // lists. If generating fails, neither step runs.
        setPlainCode((await service.activationCodes.generate({ token, input })).plainCode);
        await reload();
      },
      { done: t("stores.toasts.generated") },
    );

  // A revocation waits for the cloud, and a second one that is confirmed meanwhile must not be dropped.
  async function revoke({ id, codePreview }: ActivationCode) {
    const title = t("stores.confirm.revoke", { code: codePreview });
    // Cancelling leaves before anything is cleared or counted, so an earlier failure stays
    // visible.
    if (!(await ask({ title, confirmLabel: t("common.actions.revoke"), tone: "danger" }))) return;
    failure.report(null);
    // Uses the updater form, since overlapping calls hold counts from different renders.
    setRevocationsRunning((count) => count + 1);
    try {
      await service.activationCodes.revoke({ token, codeId: id });
      notify(t("stores.toasts.revoked"), "good");
    } catch (error) {
      // The error is reported and not thrown again, so a refused revocation still reaches the
      // reload and the decrement below.
      failure.report(error);
    }
    // A refused code may have been used meanwhile. Not `reload`, which would clear the failure.
    await Promise.all([codes.reload(), users.reload()]);
    setRevocationsRunning((count) => count - 1);
  }

  // Placed in the page heading, or in the panel when embedded, as there is no heading then.
  const refresh = (
    <RefreshButton size={embedded ? "sm" : "md"} loading={codes.isLoading || users.isLoading} onClick={reload} />
  );
  return (
    <>
      {!embedded && (
        <PageHead
          eyebrow={t("stores.page.eyebrow")}
          title={t("stores.page.title")}
          description={t("stores.page.description")}
        >
          {refresh}
        </PageHead>
      )}
      <ErrorLine>{failure.text}</ErrorLine>
      <div className="with-aside">
        <Panel flush title={t("stores.list.title")} actions={embedded && refresh}>
          {!codes.isMissing && <CodeTable codes={codes.data ?? []} isLoading={codes.isLoading} onRevoke={revoke} />}
        </Panel>
        <CodeForm
          users={users.data ?? []}
          disabled={!mayGenerate}
          isSaving={generating.isBusy || revocationsRunning > 0}
          onGenerate={generate}
        />
      </div>
      {plainCode && <CodeDialog plainCode={plainCode} onClose={() => setPlainCode(null)} />}
    </>
  );
}
