/** What the root error boundary reports when a part of the interface can't be drawn. */
export const renderFailureEvent = "interface.render_failed";
export const interfaceErrorEvents = ["window.error", "unhandledrejection", renderFailureEvent] as const;
