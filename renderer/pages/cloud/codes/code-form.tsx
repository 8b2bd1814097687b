/*
 * Collects a user and an optional expiry and hands both to `onGenerate`; the saving itself is left
 * to the parent. The chosen id is kept in state, but it is looked up again on each render among
 * the users who are active and have a role, so only one of those can be submitted.
 */
import { KeyRound } from "lucide-react";
import { useState } from "react";
import { instantOf } from "../../../../shared/days.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button, DateField, ErrorLine, Panel, SelectField, submitOnly } from "../../../shell/kit/index.ts";
import { roleLabel } from "../../../shell/role-label.ts";
import type { ReferenceUser } from "../records.ts";

interface CodeFormProps {
  users: readonly ReferenceUser[];
  disabled: boolean;
  isSaving: boolean;
  onGenerate: (input: { userId: string; expiresAt: string | null }) => void;
}

/**
 * The role is left out when it has no name: "Awa Ba" with the username "awa" reads as "Awa Ba
 * (awa)".
 */
const userOptionLabel = ({ fullName, username, roleName }: ReferenceUser, t: Translate) =>
  `${fullName} (${username})${roleName ? ` · ${roleLabel(roleName, t)}` : ""}`;

export function CodeForm({ users, disabled, isSaving, onGenerate }: CodeFormProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  // Null until a user is chosen. It stays null while the list is still empty, so the first user is
  // picked once the list arrives. The setter may run during render because the null check stops it
  // from running again.
  const [chosenId, setChosenId] = useState<string | null>(null);
  /** Empty for a code that never expires. */
  const [expiry, setExpiry] = useState("");
  const selectable = users.filter(({ active, roleId }) => active && roleId);
  // The first user is chosen once, and not for somebody who is hired later.
  if (chosenId === null && selectable[0]) setChosenId(selectable[0].id);
  // If the chosen user is deactivated meanwhile, `chosenId` keeps the old id but nobody is found,
  // and the form asks for a new choice instead of moving on to another user.
  const userId = selectable.find(({ id }) => id === chosenId)?.id ?? "";
  return (
    <Panel title={t("stores.form.title")}>
      <form className="stack" onSubmit={submitOnly(() => onGenerate({ userId, expiresAt: instantOf(expiry) }))}>
        <SelectField
          label={t("stores.form.username")}
          hint={t("stores.form.usernameHelp")}
          required
          disabled={disabled}
          value={userId}
          onValue={setChosenId}
        >
          <option value="">{t("stores.form.choose")}</option>
          {selectable.map((user) => (
            <option key={user.id} value={user.id}>
              {userOptionLabel(user, t)}
            </option>
          ))}
        </SelectField>
        <DateField
          withTime
          label={t("stores.form.expiration")}
          disabled={!can("activation_codes.manage")}
          value={expiry}
          onValue={setExpiry}
        />
        <Button icon={KeyRound} loading={isSaving} disabled={disabled || !userId}>
          {t("stores.actions.generate")}
        </Button>
        <ErrorLine slim>{!can("users.read") && t("stores.form.usersPermission")}</ErrorLine>
      </form>
    </Panel>
  );
}
