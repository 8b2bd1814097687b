import { ChevronRight } from "lucide-react";
import type { ReactNode } from "react";

/** What few people need, closed until its title is pressed. */
export function Disclosure({ title, children }: { title: ReactNode; children: ReactNode }) {
  return (
    <details className="disclosure">
      <summary>
        <ChevronRight className="icon" />
        {title}
      </summary>
      <div className="stack">{children}</div>
    </details>
  );
}
