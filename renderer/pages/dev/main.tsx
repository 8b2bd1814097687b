// Opens the sheet of the kit by itself, without the service: /pages/dev/index.html of `vite`.
import "../../shell/style/index.css";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { createHashRouter, RouterProvider } from "react-router";
import { I18nProvider } from "../../shell/contexts/i18n.tsx";
import { watchFocus } from "../../shell/hooks/use-focus-return.ts";
import { Questions } from "../../shell/kit/index.ts";
import { TouchKeyboard } from "../../shell/touch-keyboard/touch-keyboard.tsx";
import { DevPage } from "./dev-page.tsx";

// Called once as the module loads, outside React, so the doubled effects of StrictMode can't run
// it a second time.
watchFocus();
/**
 * The path "*" sends every hash to the same page, and the server never sees the part after "#".
 */
const router = createHashRouter([{ path: "*", element: <DevPage /> }]);

const root = document.getElementById("root");
// getElementById gives null when the element is missing; then nothing is rendered.
if (root) {
  createRoot(root).render(
    <StrictMode>
      <I18nProvider>
        <RouterProvider router={router} />
        <Questions />
        <TouchKeyboard layout="AZERTY" />
      </I18nProvider>
    </StrictMode>,
  );
}
