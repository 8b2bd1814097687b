/*
 * Holds together the selected account, its form and every write to it, for the components that
 * show them. A save runs from the form's check, through a confirmation if the role of a stored
 * account changes, to the service, and then refreshes selection and lists. Security actions share
 * the same pending question and the same busy state, but skip the form's check. Failures go to the
 * one failure object passed in.
 */
import { useState } from "react";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import { FieldError } from "../../../shell/errors.ts";
import { changedMembers } from "../../../shell/form-edits.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import type { Failure } from "../../../shell/hooks/use-failure.ts";
import { service } from "../../../shell/service.ts";
import type { UserDetail } from "../records.ts";
import type { AccessLists } from "../use-access-lists.ts";
import { useSelection } from "../use-selection.ts";
import { type SecurityAction, securityActions } from "./security-actions.ts";
import { useUserForm } from "./use-user-form.ts";
import {
  createUserInputFromForm,
  populateUserForm,
  resetFields,
  type UserForm,
  updateUserInputFromForm,
} from "./user-form.ts";

export type UserEditor = ReturnType<typeof useUserEditor>;

/** The selected account, its form and its writes. */
export function useUserEditor(lists: AccessLists, failure: Failure) {
  const { t } = useI18n();
  const { can, user: signedIn, refreshUser } = useAuth();
  const token = useToken();
  const notify = useToast();
  const saving = useAction(failure);
  /** What waits for the typed username. */
  const [pending, setPending] = useState<SecurityAction | "changeRole" | null>(null);
  const selection = useSelection({
    canRead: can("users.read"),
    read: (userId) => service.users.getById({ token, userId }),
    toForm: populateUserForm,
    keepsShown: true,
    // The form is created further down from the selection's record. The arrow function puts off
    // reading it until an account is shown; read at once, it would not be initialised yet.
    onShow: () => form.mark({}),
    failure,
  });
  const { detail: user, record } = selection;
  const form = useUserForm(record);
  const { values } = form;
  // Without a selected account the form stands for a new one, which needs the other permission.
  const canSave = can(user ? "users.update" : "users.create");

  function startNew() {
    failure.report(null);
    void selection.startNew();
  }

  const reloadUsers = () => lists.load("users").then(selection.follow);

  async function update(stored: UserDetail, typed: UserForm, changesRole: boolean) {
    const userId = stored.id;
    // Both sides go through the same conversion, so a difference in mere notation doesn't count as
    // a change, and only the members that differ are sent.
    const before = updateUserInputFromForm(populateUserForm(stored));
    const changes = changedMembers(before, updateUserInputFromForm(typed));
    const updated = await service.users.update({ token, userId, user: changes });
    const roleId = typed.roleId || null;
    // The role has a call of its own, made after the update and only if the answer doesn't have
    // the role yet. No role is "" in the form and null here: with null in the answer, nothing more
    // is sent.
    return changesRole && updated.roleId !== roleId ? service.users.assignRole({ token, userId, roleId }) : updated;
  }

  const send = (changesRole: boolean) =>
    saving.run(async () => {
      const writing = record.save((typed, stored) =>
        stored
          ? update(stored, typed, changesRole)
          : service.users.create({ token, user: createUserInputFromForm(typed) }),
      );
      // A refusal that can be shown at the fields is marked there and gives undefined, which ends
      // the save below. Any other error is thrown on.
      const saved = await writing.catch(form.markRefusal);
      if (!saved) return;
      selection.show(saved);
      notify(t(user ? "users.toasts.userUpdated" : "users.toasts.userCreated"), "good");
      // Whoever edits their own account would otherwise go on with the old data of the signed-in
      // user.
      if (saved.id === signedIn?.id) await refreshUser();
      await reloadUsers();
    });

  function save() {
    if (!canSave || selection.isLoading) return;
    // Their own buttons send them, so a save that went through would look as if it had set them.
    const unsent = resetFields.find((name) => values[name]);
    // The message depends on the field: a typed "resetPin" gives "users.user.resetPinFirst".
    if (unsent) return failure.report(new FieldError(unsent, t(`users.user.${unsent}First`)));
    failure.report(null);
    if (!form.check()) return;
    // A new account gets its role without a question, since there is none to change.
    const changesRole = user !== null && record.filled.roleId !== values.roleId;
    if (changesRole) setPending("changeRole");
    else void send(false);
  }

  function ask(action: SecurityAction) {
    failure.report(null);
    setPending(action);
  }

  // The action stays pending while it runs and is cleared at the end, unlike a change of role,
  // which is cleared before it is sent.
  async function runSecurityAction(action: SecurityAction, userId: string) {
    const { send: sendAction, done, empties } = securityActions[action];
    await saving.run(async () => {
      selection.show(await sendAction({ token, userId }, values));
      // Only the secret just sent is emptied.
      if (empties) form.setValues((now) => ({ ...now, [empties]: "" }));
      notify(t(done), "good");
      await Promise.all([reloadUsers(), lists.load("auditRows")]);
    });
    setPending(null);
  }

  // Called once the question has been answered. The pending value decides between a security
  // action and the save that was held back for its change of role.
  function confirm() {
    if (!user || !pending) return;
    if (pending !== "changeRole") return void runSecurityAction(pending, user.id);
    setPending(null);
    void send(true);
  }

  return {
    selectedId: selection.id,
    user,
    form,
    failure,
    pending,
    canSave,
    isEdited: record.isEdited,
    isLoading: selection.isLoading,
    isSaving: saving.isBusy,
    isBusy: saving.isBusy || pending !== null,
    select: selection.select,
    follow: selection.follow,
    readAgain: selection.readAgain,
    newForms: selection.newForms,
    startNew,
    save,
    ask,
    confirm,
    cancel: () => setPending(null),
  };
}
