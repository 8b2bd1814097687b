import { useState } from "react";
import { ApiCloudModuleContent } from "../cloud/console/cloud-console.tsx";

interface CloudSectionProps {
  /** False while another section is shown. */
  active: boolean;
  /** Absent when the user may open no other section. */
  onBack?: () => void;
}

/** The console is created when it is first shown, and then only hidden, so that its form and lists stay as they were. */
export function CloudSection({ active, onBack }: CloudSectionProps) {
  const [wasOpened, setOpened] = useState(false);
  if (active && !wasOpened) setOpened(true);
  return wasOpened && <ApiCloudModuleContent embedded active={active} onBack={onBack} />;
}
