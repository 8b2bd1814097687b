import { BackupModuleContent } from "./backup-module.tsx";

export function BackupPage() {
  return (
    <main className="page">
      <BackupModuleContent />
    </main>
  );
}
