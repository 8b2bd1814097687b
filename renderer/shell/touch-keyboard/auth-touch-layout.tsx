import { type ReactNode, useRef } from "react";
import type { LoginKeyboardPreferences } from "../../../shared/settings/settings.ts";
import { classNames } from "../kit/class-names.ts";
import styles from "./auth-touch-layout.module.css";
import { TouchKeyboard } from "./touch-keyboard.tsx";

interface AuthTouchLayoutProps {
  /** None until they are known: the card then stands alone. */
  preferences: LoginKeyboardPreferences | null;
  /** Of the card, where it holds more or less than the sign-in form. */
  size?: "small" | "large";
  children: ReactNode;
}

/** The sign-in or lock card with a keyboard beside it that serves this card alone. */
export function AuthTouchLayout({ preferences, size, children }: AuthTouchLayoutProps) {
  const card = useRef<HTMLDivElement>(null);
  const hasKeyboard = preferences?.touchKeyboardEnabled ?? false;
  return (
    <div className={classNames(styles.layout, size && styles[size], hasKeyboard && styles.withKeyboard)}>
      <div ref={card} className={styles.cardSide}>
        {children}
      </div>
      {preferences && hasKeyboard && (
        <TouchKeyboard presentation="inline" layout={preferences.touchKeyboardLayout} targetScopeRef={card} />
      )}
    </div>
  );
}
