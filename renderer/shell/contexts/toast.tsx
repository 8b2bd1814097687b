import { createContext, type ReactNode, useCallback, useContext, useState } from "react";
import { storedKey } from "../../../shared/translations/index.ts";
import { errorMessage } from "../errors.ts";
import { Toast } from "../kit/messages/notice.tsx";
import { Toasts } from "../kit/messages/toasts.tsx";
import { useI18n } from "./i18n.tsx";

export type ToastTone = "good" | "bad" | "neutral";
/** It stays for a few seconds, or for as long as `reason` is pending. */
type PushToast = (text: string, tone?: ToastTone, reason?: Promise<void>) => void;

interface ShownToast {
  id: number;
  text: string;
  tone: ToastTone;
}

const shownMs = 3800;
const secondsToRead = () => new Promise<void>((resolve) => setTimeout(resolve, shownMs));
let lastId = 0;

const ToastContext = createContext<PushToast>(() => {});

export function ToastProvider({ children }: { children: ReactNode }) {
  const [toasts, setToasts] = useState<readonly ShownToast[]>([]);
  const push = useCallback<PushToast>((text, tone = "neutral", reason = secondsToRead()) => {
    const id = ++lastId;
    setToasts((shown) => [...shown, { id, text, tone }]);
    void reason.then(() => setToasts((shown) => shown.filter((toast) => toast.id !== id)));
  }, []);
  return (
    <ToastContext value={push}>
      {children}
      <Toasts>
        {toasts.map(({ id, text, tone }) => (
          <Toast key={id} tone={tone}>
            {text}
          </Toast>
        ))}
      </Toasts>
    </ToastContext>
  );
}

/** Says in a few words what has been done: `const notify = useToast(); notify(t("common.messages.saved"), "good")`. */
export function useToast(): PushToast {
  return useContext(ToastContext);
}

/** For a failure that has no error line on the page: `lockSession().catch(notifyFailure)`. */
export function useFailureToast(): (error: unknown) => void {
  const notify = useToast();
  return (error) => notify(errorMessage(error), "bad");
}

/** After a print: the printer's warning if there is one, and otherwise `done`. */
export function usePrintToast(): (reply: { warningCode?: string }, done: string) => void {
  const { t } = useI18n();
  const notify = useToast();
  return ({ warningCode }, done) => (warningCode ? notify(t(storedKey("errors", warningCode))) : notify(done, "good"));
}
