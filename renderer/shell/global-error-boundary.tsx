/*
 * Catches errors thrown while the components below it render, reports them and replaces the whole
 * tree with a message and a retry button. React first sets the failed state through
 * getDerivedStateFromError and then calls componentDidCatch for the report. Errors in event
 * handlers or promises don't arrive here.
 */
import { Component, type ErrorInfo, type ReactNode } from "react";
import { renderFailureEvent } from "../../shared/runtime/interface-errors.ts";
import { translate } from "../../shared/translations/index.ts";
import styles from "./boot-screen.module.css";
import { reportRendererError, safeErrorDetails } from "./error-reports.ts";
import { Button } from "./kit/actions/button.tsx";
import { activeLanguage } from "./language.ts";

/** Shows a way back instead of an empty window when a part of the interface can't be drawn. */
export class GlobalErrorBoundary extends Component<{ children: ReactNode }, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    const { stack, message } = safeErrorDetails(error);
    // An error without a stack still yields its message, followed by the components that led to
    // it.
    reportRendererError(renderFailureEvent, error, { module: "App", stack: `${stack ?? message}\n${componentStack}` });
  }

  override render() {
    // Nothing sets failed back to false, so only the reload below leads out of this screen.
    if (!this.state.failed) return this.props.children;
    // The language's provider is gone with everything else.
    const language = activeLanguage();
    return (
      <div className={styles.screen} role="alert">
        <b>{translate(language, "common.messages.unknownError")}</b>
        <Button type="button" onClick={() => location.reload()}>
          {translate(language, "common.actions.retry")}
        </Button>
      </div>
    );
  }
}
