// What those can do whose PIN or password is refused. The refusals only say why.
import { passwordLockMinutes, pinLockMinutes } from "../../../shared/access/lockout.ts";
import type { Translate } from "../../../shared/translations/index.ts";
import { applicationErrorCode, errorMessage, TranslatedError } from "../errors.ts";

function adviceFor(code: string | null, t: Translate, isTillLocked: boolean): string | null {
  switch (code) {
    case "VALIDATION_ERROR":
      return t("auth.advice.incomplete");
    case "INVALID_PIN":
      return t("auth.advice.wrongPin");
    case "INVALID_LOGIN":
      return t("auth.advice.wrongPassword");
    case "INVALID_UNLOCK":
      return t("auth.advice.wrongSecret");
    case "PIN_LOCKED":
      return t(`auth.advice.${isTillLocked ? "unlockLocked" : "pinLocked"}`, { minutes: pinLockMinutes });
    case "LOGIN_LOCKED":
      return t("auth.advice.locked", { minutes: passwordLockMinutes });
    case "USER_INACTIVE":
      return t("auth.advice.inactive");
    default:
      return null;
  }
}

/** Adds the next step to the text of a refusal: `await signIn().catch(refusalWithAdvice(t))`. */
export function refusalWithAdvice(t: Translate, isTillLocked = false): (refusal: unknown) => never {
  return (refusal) => {
    const advice = adviceFor(applicationErrorCode(refusal), t, isTillLocked);
    throw advice === null ? refusal : new TranslatedError(`${errorMessage(refusal)} ${advice}`);
  };
}
