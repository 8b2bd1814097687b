import "./shell/style/index.css";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { createHashRouter, RouterProvider } from "react-router";
import { App } from "./app.tsx";
import { registerRendererErrorHandlers } from "./shell/error-reports.ts";
import { GlobalErrorBoundary } from "./shell/global-error-boundary.tsx";
import { watchFocus } from "./shell/hooks/use-focus-return.ts";

registerRendererErrorHandlers();
watchFocus();

// The boundary stands inside the route: the router would show a page of its own for whatever gets past it.
const element = (
  <GlobalErrorBoundary>
    <App />
  </GlobalErrorBoundary>
);
const router = createHashRouter([{ path: "*", element }]);

const root = document.getElementById("root");
if (root) {
  createRoot(root).render(
    <StrictMode>
      <RouterProvider router={router} />
    </StrictMode>,
  );
}
