import { type ReactNode, useRef } from "react";
import type { LoginKeyboardPreferences } from "../../../shared/settings/settings.ts";
import { classNames } from "../kit/class-names.ts";
import { TouchKeyboard } from "./touch-keyboard.tsx";

interface AuthTouchLayoutProps {
  /** None until they are known: the card then stands alone. */
  preferences: LoginKeyboardPreferences | null;
  children: ReactNode;
}

/** The sign-in or lock card with a keyboard beside it that serves this card alone. */
export function AuthTouchLayout({ preferences, children }: AuthTouchLayoutProps) {
  const card = useRef<HTMLDivElement>(null);
  const hasKeyboard = preferences?.touchKeyboardEnabled ?? false;
  return (
    <div className={classNames("sign-in", hasKeyboard && "with-keyboard")}>
      <div ref={card} className="card-side">
        {children}
      </div>
      {preferences && hasKeyboard && (
        <TouchKeyboard presentation="inline" layout={preferences.touchKeyboardLayout} targetScopeRef={card} />
      )}
    </div>
  );
}
