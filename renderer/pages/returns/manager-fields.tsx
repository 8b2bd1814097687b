import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Field } from "../../shell/kit/index.ts";

/** Who approves, as typed. */
interface ManagerEntries {
  username: string;
  pin: string;
}

export const noManager: ManagerEntries = { username: "", pin: "" };

/** Both entries or neither: the service checks whatever it is sent, and would refuse a name that was left behind. */
export function managerApproval({ username, pin }: ManagerEntries) {
  const approval = { managerUsername: username.trim(), managerPin: pin.trim() };
  return approval.managerUsername && approval.managerPin ? approval : null;
}

export function ManagerFields({
  entries,
  onEntries,
}: {
  entries: ManagerEntries;
  onEntries: (entries: ManagerEntries) => void;
}) {
  const { t } = useI18n();
  const field = (name: keyof ManagerEntries) => ({
    label: t(`returns.manager.${name}`),
    placeholder: t("returns.manager.required"),
    required: true,
    value: entries[name],
    onValue: (text: string) => onEntries({ ...entries, [name]: text }),
  });
  return (
    <>
      <Field {...field("username")} maxLength={80} />
      <Field {...field("pin")} type="password" keyboard="integer" maxLength={120} />
    </>
  );
}
