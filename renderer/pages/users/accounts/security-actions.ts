/*
 * Describes the four security actions on an account as data: the question asked, the message
 * afterwards, the call to the service and the secret to clear. The user editor looks an action up
 * by its name and runs it, so a new entry needs no new branch there.
 */
import type { LabelKey, TranslationKey } from "../../../../shared/translations/index.ts";
import { service } from "../../../shell/service.ts";
import type { UserDetail } from "../records.ts";
import type { ResetField, UserForm } from "./user-form.ts";

interface SecurityActionRule {
  question: TranslationKey;
  done: LabelKey;
  /**
   * The account it resolves to is what the editor shows next.
   */
  send: (target: { token: string; userId: string }, form: UserForm) => Promise<UserDetail>;
  /** The field whose secret it sends. The rest of the form stays as typed. */
  empties: ResetField | null;
}

/** What is done to an account only after its username has been typed. */
export const securityActions = {
  disable: {
    question: "users.user.disableConfirm",
    done: "users.toasts.userDisabled",
    send: (target) => service.users.disable(target),
    empties: null,
  },
  reactivate: {
    question: "users.user.reactivateConfirm",
    done: "users.toasts.userReactivated",
    send: (target) => service.users.reactivate(target),
    empties: null,
  },
  resetPassword: {
    question: "users.user.resetPasswordConfirm",
    done: "users.toasts.passwordReset",
    // The password goes out exactly as typed, spaces at its ends included, whereas the PIN below
    // is trimmed.
    send: (target, form) => service.users.resetPassword({ ...target, newPassword: form.resetPassword }),
    empties: "resetPassword",
  },
  resetPin: {
    question: "users.user.resetPinConfirm",
    done: "users.toasts.pinReset",
    send: (target, form) => service.users.resetPin({ ...target, newPin: form.resetPin.trim() }),
    empties: "resetPin",
  },
} as const satisfies Record<string, SecurityActionRule>;

export type SecurityAction = keyof typeof securityActions;
