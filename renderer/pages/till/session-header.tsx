/*
 * Shows the state of the cash day at the top of the till, and below it the messages that concern
 * the whole sale. Both parts read the till's store and keep no state of their own. The header only
 * displays, while two of the messages carry a button that acts on the till: one refreshes the
 * prices of services, the other opens the recovery dialog.
 */
import { useAuth } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { dateTime } from "../../shell/format.ts";
import { Badge, Button, ErrorLine, Fact, Facts, Money, Notice } from "../../shell/kit/index.ts";
import { storedWords } from "../../shell/stored-words.ts";
import { missingPermissionsText } from "../users/roles/permission-labels.ts";
import { refreshServiceTariffs } from "./recovery/recovery-actions.ts";
import { ExpiredTickets } from "./recovery/suspended-list.tsx";
import styles from "./sales-page.module.css";
import { isOccupied, isReady } from "./store/state.ts";
import { useTill, useTillState, useTillValue } from "./store/use-till.ts";

export function SessionHeader() {
  const { t } = useI18n();
  const { user } = useAuth();
  // There may be no session. An opening amount of null is shown as hidden, but without a session
  // the amount is undefined, which is not null, so the header shows 0.
  const session = useTillValue((state) => state.cashSession);
  // Until this is true, the badge is hidden and the facts are left out, so a cash day that is
  // still being read does not look like one that must be opened.
  const isKnown = useTillValue((state) => state.isCashDayKnown);
  const reference = session?.reference;
  return (
    <header className={styles.session}>
      <h1>{t("sales.pos")}</h1>
      <Badge hidden={!isKnown} tone={session ? "success" : "warning"}>
        {t(session ? "sales.sessionActive" : "sales.sessionRequired")}
      </Badge>
      {isKnown && (
        <Facts className={styles.sessionFacts}>
          <Fact label={t("sales.cashier")} title={reference ? t("sales.posUi.sessionTitle", { reference }) : undefined}>
            {user?.fullName || t("sales.user")}
          </Fact>
          <Fact label={t("sales.register")}>
            {session ? storedWords(session.registerName) : t("sales.posUi.defaultRegister")}
          </Fact>
          <Fact label={t("sales.opening")}>{dateTime(session?.openedAt)}</Fact>
          <Fact label={t("sales.openingBalance")}>
            {session?.openingAmountCents === null ? (
              t("sales.posUi.hidden")
            ) : (
              <Money cents={session?.openingAmountCents ?? 0} />
            )}
          </Fact>
        </Facts>
      )}
    </header>
  );
}

/** Nothing can be sold without these. */
const sellingKeys = ["pos.access", "sales.create", "products.read"] as const;

export function Messages() {
  const { language, t } = useI18n();
  const till = useTill();
  const state = useTillState();
  // One missing permission is enough for the warning, which names only those that the user lacks.
  const missing = sellingKeys.filter((key) => !state.can(key));
  const small = { type: "button", variant: "secondary", size: "sm" } as const;
  // The button waits while the till is occupied or not ready, so a refresh can't be started from
  // here in the middle of other work.
  const refreshPrices = (
    <Button {...small} disabled={isOccupied(state) || !isReady(state)} onClick={() => refreshServiceTariffs(till)}>
      {t("services.refreshPrices")}
    </Button>
  );
  // This replaces whatever dialog is open, since the state holds only one.
  const showDetails = (
    <Button {...small} onClick={() => till.set({ dialog: { kind: "recovery" } })}>
      {t("sales.posUi.recovery.details")}
    </Button>
  );
  // An error of an open dialog holds back the till's own error line. That one is not cleared, and
  // it shows again once the dialog or its error is gone.
  return (
    <>
      <ErrorLine slim>{state.dialog && state.dialogError ? null : state.error}</ErrorLine>
      <ExpiredTickets />
      {missing.length > 0 && (
        <Notice slim tone="warning">
          {`${t("sales.saleNotAllowed")} ${missingPermissionsText(missing, language)}`}
        </Notice>
      )}
      {state.servicePriceStale && (
        <Notice slim tone="warning" role="alert" action={refreshPrices}>
          {t("services.fixedPriceRequired")}
        </Notice>
      )}
      {state.saveError && (
        <Notice
          slim
          tone="warning"
          role="alert"
          title={t("sales.posUi.recovery.persistenceWarning")}
          action={showDetails}
        >
          {state.saveError}
        </Notice>
      )}
    </>
  );
}
