// The two tabs that belong to the cloud's screens. Each stands for its screen until that is built.
import { NotBuilt } from "../not-built/not-built-page.tsx";

interface ActivationTabProps {
  /** Changes when the page's Refresh button is pressed. */
  refreshKey: number;
}

export function ActivationTab(_: ActivationTabProps) {
  return <NotBuilt />;
}

interface DevicesWorkspaceProps extends ActivationTabProps {
  /** False while another tab is open. The workspace is then only hidden, so that it keeps its state. */
  active: boolean;
  onRefresh: () => void;
}

export function DevicesWorkspace({ active }: DevicesWorkspaceProps) {
  return active && <NotBuilt />;
}
