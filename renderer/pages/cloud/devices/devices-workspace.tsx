/*
 * Switches between the cloud's installations and the local activation records. Both panels stay
 * mounted and get the same refresh props, but at most one is active at a time; the other renders
 * nothing and asks nothing, yet keeps its search and filter. Rendering a panel only when it is
 * chosen would lose that state.
 */
import { Cloud, KeyRound } from "lucide-react";
import { useState } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Segmented } from "../../../shell/kit/index.ts";
import { CloudDevicesPanel } from "./cloud-devices-panel.tsx";
import type { DevicePanelProps } from "./device-list.tsx";
import { StoreDevicesPanel } from "./store-devices-panel.tsx";

/** The installations that the cloud has authorised, and the local records of activation codes. */
export function DevicesWorkspace({ active, ...refresh }: DevicePanelProps) {
  const { t } = useI18n();
  // Survives while the workspace is inactive: with "registry" chosen, both panels turn inactive,
  // and the registry is the one that comes back.
  const [view, setView] = useState<"cloud" | "registry">("cloud");
  return (
    <>
      {active && (
        <div>
          <Segmented
            label={t("users.cloudDevices.viewsLabel")}
            choices={[
              { value: "cloud", label: t("users.cloudDevices.cloudView"), icon: Cloud },
              { value: "registry", label: t("users.cloudDevices.registryView"), icon: KeyRound },
            ]}
            value={view}
            onValue={setView}
          />
        </div>
      )}
      <CloudDevicesPanel active={active && view === "cloud"} {...refresh} />
      <StoreDevicesPanel active={active && view === "registry"} {...refresh} />
    </>
  );
}
