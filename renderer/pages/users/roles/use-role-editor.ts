/*
 * Joins the selected role, its draft and the permissions of the user into one object that the
 * roles tab draws from. A save is checked first, may then wait for the typed name, and ends in a
 * single write path shared with duplicating, disabling and deleting. After a write the reply is
 * shown and put into the list at once; then the user and the shared lists are read again.
 * Selection, validation and writes report to one failure, so a new message replaces the previous
 * one.
 */
import { useState } from "react";
import type { PermissionKey } from "../../../../shared/access/permission-catalog.ts";
import { hasResolvedPermission } from "../../../../shared/access/permissions.ts";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import { ChangedElsewhere, FieldError, refusalsAt, TranslatedError } from "../../../shell/errors.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { service } from "../../../shell/service.ts";
import type { RoleDetail } from "../records.ts";
import { type AccessLists, listNames } from "../use-access-lists.ts";
import { useSelection } from "../use-selection.ts";
import {
  addsSensitivePermission,
  buildRoleSaveInput,
  populateRoleDraft,
  type RoleDraft,
  roleEditorChanges,
  roleLimits,
  withRole,
} from "./role-draft.ts";

/** The writes that can wait for the typed name of the role. */
type RoleAction = "save" | "disable" | "delete";

/**
 * Its keys are also the actions that a write accepts. Duplicating is among them but not among the
 * actions that wait for a typed name.
 */
const doneTexts = {
  save: "users.toasts.roleSaved",
  duplicate: "users.toasts.roleDuplicated",
  disable: "users.toasts.roleDisabled",
  delete: "users.toasts.roleDeleted",
} as const;

export type RoleEditor = ReturnType<typeof useRoleEditor>;

/** The selected role, its draft and its writes. */
export function useRoleEditor(lists: AccessLists) {
  const { t } = useI18n();
  const { can, refreshUser } = useAuth();
  const token = useToken();
  const notify = useToast();
  const failure = useFailure();
  const saving = useAction(failure);
  const [search, setSearch] = useState("");
  const [pending, setPending] = useState<RoleAction | null>(null);
  /** The last write succeeded, but not everything could be read again after it. */
  const [isOutdated, setOutdated] = useState(false);
  const selection = useSelection({
    canRead: can("roles.read"),
    read: (roleId) => service.roles.getById({ token, roleId }),
    toForm: populateRoleDraft,
    onShow: clearMessages,
    failure,
  });
  const { id: selectedId, detail: role, record } = selection;
  const { form: draft } = record;

  // Computed anew on each render, so undoing an edit by hand makes the draft unchanged again.
  const changes = roleEditorChanges(role, draft);
  const isBusy = saving.isBusy || pending !== null;
  // No selected id means a new role, which can be edited at once. An id without a role means that
  // it is still loading or failed to load.
  const isAvailable = !isBusy && (selectedId === null || role !== null);
  const isWritable = isAvailable && !role?.isProtected;
  const mayChangeFields = can(role ? "roles.update" : "roles.create");
  const mayChangeKeys = can("roles.assign_permissions");
  // A new role needs "roles.create" whatever was typed. For a stored role each kind of change is
  // judged alone: someone who may only assign permissions can save changed keys as long as the
  // name, description and active state are untouched.
  const maySave = (mayChangeFields || (role !== null && !changes.metadata)) && (mayChangeKeys || !changes.permissions);

  function clearMessages() {
    setOutdated(false);
    failure.report(null);
  }
  function edit(change: (draft: RoleDraft) => RoleDraft) {
    record.setForm(change);
    clearMessages();
  }

  function startNew() {
    void selection.startNew();
    setSearch("");
  }

  /** The written role may be the user's own, so what the user may read is asked first. */
  async function refreshAfterWrite() {
    const user = await refreshUser();
    if (!user) return;
    // Judges by the user just returned, because the function from the auth context still belongs
    // to the render in which the write began.
    const holds = (key: PermissionKey) => hasResolvedPermission(user.permissions, key, user.isRootSuperAdmin);
    // One list that fails does not keep the others from loading; it only marks the page as
    // outdated.
    const reloads = await Promise.allSettled(listNames.map((name) => lists.load(name, holds)));
    setOutdated(reloads.some(({ status }) => status === "rejected"));
  }

  /** Resolves with null for a role that is gone. */
  async function send(action: keyof typeof doneTexts): Promise<RoleDetail | null> {
    if (action === "save" || !role) {
      // A confirmation covers the name's field, and shows the refusal itself.
      const fields = pending ? {} : { ROLE_NAME_CONFLICT: "name" };
      // The stored role decides what is sent: null leaves out the id and so makes the input one
      // for a new role, otherwise only the differences go along.
      const sending = record.save((typed, stored) =>
        service.roles.save({ token, input: buildRoleSaveInput(stored, typed) }),
      );
      return sending.catch(refusalsAt(fields));
    }
    const target = { token, roleId: role.id };
    return action === "delete" ? service.roles.delete(target).then(() => null) : service.roles[action](target);
  }

  /** A confirmation covers the fields at which the changes of others are told. */
  const uncoverFields = (error: unknown) => error instanceof ChangedElsewhere && setPending(null);

  // A failure before the reply is shown leaves the draft and the list as they were. The question
  // closes only after success, so a refused write can be tried again from the same confirmation.
  const write = (action: keyof typeof doneTexts) =>
    saving.run(
      async () => {
        setOutdated(false);
        const written = await send(action);
        selection.show(written);
        // The selected id is the one from the render that began the write, so it still names the
        // deleted role although the selection has just been cleared.
        lists.change("roles", (roles) =>
          written ? withRole(roles, written) : roles.filter(({ id }) => id !== selectedId),
        );
        setPending(null);
        notify(t(doneTexts[action]), "good");
        // The write itself has succeeded by now, so a failure here becomes the outdated notice
        // instead of an error that would invite a second write.
        await refreshAfterWrite().catch(() => setOutdated(true));
      },
      { onFailure: uncoverFields },
    );

  function setQuestion(action: RoleAction | null) {
    failure.report(null);
    setPending(action);
  }

  // Returns the first reason against saving, or null. Faulty fields come before missing
  // permissions. Lengths are measured after trimming: a name of 120 characters passes, one of 121
  // does not.
  function saveRefusal(grantsSensitive: boolean): Error | null {
    const { length } = draft.name.trim();
    if (length === 0 || length > roleLimits.nameLength) return new FieldError("name", t("users.role.invalidName"));
    if (draft.description.trim().length > roleLimits.descriptionLength) {
      return new FieldError("description", t("users.role.invalidDescription"));
    }
    if (!maySave) return new TranslatedError(t("users.role.noSavePermission"));
    const isDenied = grantsSensitive && !can("permissions.assign_sensitive");
    return isDenied ? new TranslatedError(t("users.role.sensitiveDenied")) : null;
  }

  // Newly added sensitive keys turn the save into a question; keys that the role already held do
  // not count.
  function save() {
    if (!isWritable || !changes.dirty) return;
    const grantsSensitive = addsSensitivePermission(role, draft, lists.permissionGroups ?? []);
    const refusal = saveRefusal(grantsSensitive);
    if (refusal) failure.report(refusal);
    else if (grantsSensitive) setQuestion("save");
    else void write("save");
  }

  return {
    selectedId,
    role,
    draft,
    search,
    failure,
    pending,
    isOutdated,
    isDirty: changes.dirty,
    isLoading: selection.isLoading,
    isSaving: saving.isBusy,
    isBusy,
    isAvailable,
    isWritable,
    canEditFields: isWritable && mayChangeFields,
    canEditKeys: isWritable && mayChangeKeys,
    canSave: isWritable && changes.dirty && maySave,
    /** Present only while the selected role has failed to load. */
    retry: selectedId !== null && !role && !selection.isLoading ? () => void selection.load(selectedId) : undefined,
    select: selection.select,
    follow: selection.follow,
    readAgain: selection.readAgain,
    newForms: selection.newForms,
    startNew,
    setSearch,
    edit,
    // Goes back to the stored values and also removes the messages about the abandoned edits.
    cancelEdits() {
      record.reset();
      clearMessages();
    },
    save,
    write,
    // The copy takes the place of the shown role, so unsaved changes are asked about first.
    duplicate: () => selection.leave(() => void write("duplicate")),
    setQuestion,
  };
}
