import type { LabelKey, TranslationKey } from "../../../../shared/translations/index.ts";
import { service } from "../../../shell/service.ts";
import type { UserDetail } from "../records.ts";
import type { ResetField, UserForm } from "./user-form.ts";

interface SecurityActionRule {
  question: TranslationKey;
  done: LabelKey;
  send: (target: { token: string; userId: string }, form: UserForm) => Promise<UserDetail>;
  /** The field that stays as typed when the form is filled from the reply. */
  keeps: ResetField | null;
}

/** What is done to an account only after its username has been typed. */
export const securityActions = {
  disable: {
    question: "users.user.disableConfirm",
    done: "users.toasts.userDisabled",
    send: (target) => service.users.disable(target),
    keeps: null,
  },
  reactivate: {
    question: "users.user.reactivateConfirm",
    done: "users.toasts.userReactivated",
    send: (target) => service.users.reactivate(target),
    keeps: null,
  },
  resetPassword: {
    question: "users.user.resetPasswordConfirm",
    done: "users.toasts.passwordReset",
    send: (target, form) => service.users.resetPassword({ ...target, newPassword: form.resetPassword }),
    keeps: "resetPin",
  },
  resetPin: {
    question: "users.user.resetPinConfirm",
    done: "users.toasts.pinReset",
    send: (target, form) => service.users.resetPin({ ...target, newPin: form.resetPin.trim() }),
    keeps: "resetPassword",
  },
} as const satisfies Record<string, SecurityActionRule>;

export type SecurityAction = keyof typeof securityActions;
