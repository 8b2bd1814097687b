import { StrictMode, useEffect, useState } from "react";
import { createRoot } from "react-dom/client";
import { service } from "./shell/service.ts";

function Mode() {
  const [label, setLabel] = useState("");
  useEffect(() => {
    service.runtime.getMode().then((mode: { profileLabel: string }) => setLabel(mode.profileLabel));
  }, []);
  return <h1>{label}</h1>;
}

const root = document.getElementById("root");
if (root)
  createRoot(root).render(
    <StrictMode>
      <Mode />
    </StrictMode>,
  );
